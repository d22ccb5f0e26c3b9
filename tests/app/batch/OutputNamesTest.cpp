#include "app/batch/OutputNames.h"

#include "app/batch/QMBatchProcessor.h"
#include "app/document/QMTrackActions.h"
#include "app/formats/QMAUFormat.h"
#include "app/formats/QMWaveFormat.h"

#include <QFile>
#include <gtest/gtest.h>

namespace {
struct AlsoNamedWave : QMAUFormat {
    QStringList keptExtensions() const override { return {"wav"}; }
};
} // namespace

TEST(OutputNames, AreMadeOfTagsAndGroupsInOneGo) {
    const NameSource song = {"Take 12",
                             "wav",
                             {{"QMTitle", "A/B %artist"}, {"QMArtist", "Ann"}, {"QMTrack", 3}},
                             {"Take 12", "Take", "12"}};
    const QString umlauts = QString(200, QChar(0xE4));
    const struct {
        const char *pattern;
        QString name;
    } cases[] = {
        {"", "Take 12.wav"},
        {"%artist - %title", "Ann - A-B %artist.wav"}, // placeholders and slashes in a tag have no effect
        {"%name-%track", "Take 12-3.wav"},
        {"\\2 \\1 \\3 \\10", "12 Take \\3 Take0.wav"},
        {"x.WAVE", "x.WAVE"},
        {"x.wa", "x.wa.wav"},
        {"%album", "Take 12.wav"}, // an empty name is replaced by the old one
        {"%album - %year", "Take 12.wav"},
        {"%artist - %year", "Ann - .wav"},
        {"../%track", "..-3.wav"},
    };
    QMBatchProcessor processor;
    processor.doChangeName = true;
    for (const auto &[pattern, name] : cases) {
        processor.newName = pattern;
        EXPECT_EQ(outputName(processor, song, QMWaveFormat()), name) << pattern;
    }
    processor.newName = "";
    // The file keeps its format, and so its extension.
    for (const auto &[old, name] : {std::pair("wave", "x.wave"), {"WAV", "x.WAV"}, {"mp3", "x.mp3"}})
        EXPECT_EQ(outputName(processor, {"x", old, {}, {}}, QMWaveFormat()), name);
    processor.actions = {std::make_shared<QMBounceAction>()};
    for (const auto &[old, name] : {std::pair("snd", "x.snd"), {"Wav", "x.Wav"}, {"mp3", "x.au"}})
        EXPECT_EQ(outputName(processor, {"x", old, {}, {}}, AlsoNamedWave()), name);
    processor.format = std::make_shared<QMAUFormat>();
    EXPECT_EQ(outputName(processor, {"x", "snd", {}, {}}, QMAUFormat()), "x.au");
    processor.newName = umlauts;
    EXPECT_LE(QFile::encodeName(outputName(processor, song, QMWaveFormat())).size(), 250);
    EXPECT_TRUE(outputName(processor, song, QMWaveFormat()).endsWith(".wav"));
}

TEST(OutputMetadata, TakesTheBatchesTagsAndKeepsTheOthers) {
    const QVariantMap own = {{"QMTitle", "A/B"}, {"QMComment", "old"}, {"QMYear", "%nil"}, {"QMArtwork", 1}};
    QMBatchProcessor processor;
    processor.metadata = {{"QMTitle", "%title (Remastered)"}, {"QMComment", "%nil"}, {"QMAlbum", "%album"}};
    processor.removeArtwork = true;
    const QVariantMap expected = {{"QMTitle", "A/B (Remastered)"}, {"QMYear", "%nil"}};
    EXPECT_EQ(outputMetadata(processor, {"x", "wav", own, {}}, own), expected);
}
