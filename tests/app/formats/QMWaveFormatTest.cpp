#include "app/formats/QMWaveFormat.h"

#include "app/formats/QMWaveWriter.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "platform/system/Files.h"
#include "tests/app/formats/FormatTest.h"
#include "tests/support/Hands.h"
#include "tests/support/Samples.h"

#include <QComboBox>
#include <QTimer>
#include <QtEndian>
#include <cstring>
#include <gmock/gmock.h>
#include <limits>
#include <numeric>
#include <random>

using testing::HasSubstr;

using QMWaveFormatTest = FormatTest<QMWaveFormat>;

TEST_F(QMWaveFormatTest, KeepsEverySample) { keepsEverySample("wav", "wav"); }

TEST_F(QMWaveFormatTest, ReadsWhatOtherProgramsWrite) {
    const QStringList kinds[] = {
        {"-c:a", "pcm_s16le", "-metadata", "title=Title", "-metadata", "album=An album"},
        {"-c:a", "pcm_s32le"},
        {"-c:a", "pcm_f64le"},
        {"-c:a", "pcm_s24le", "-ac", "1", "-rf64", "always"},
        {"-c:a", "adpcm_ima_wav"},
        {"-c:a", "adpcm_ms"},
        {"-c:a", "adpcm_ms", "-ac", "1"},
    };
    for (const QStringList &kind : kinds) {
        SCOPED_TRACE(kind.join(' ').toStdString());
        outputOf("ffmpeg", QStringList{"-v", "error", "-y", "-f", "lavfi", "-i",
                                       "aevalsrc=sin(t*t*900)|cos(t*99):d=3"} +
                               kind + QStringList{original});
        const Result<Tracks> tracks = open(original);
        ASSERT_TRUE(tracks);
        EXPECT_TRUE(floatsOf(*tracks->front()) == decoded(original));
        EXPECT_EQ(metadata["QMBitdepth"], kind[1].startsWith("adpcm") ? 16 : kind[1].mid(5, 2).toInt());
        if (kind.size() > 4 && kind[2] == "-metadata") {
            EXPECT_EQ(metadata["QMTitle"], "Title");
            EXPECT_EQ(metadata["QMAlbum"], "An album");
        }
    }

    // The file came through a pipe, so that its length wasn't known when the header was written.
    const QByteArray streamed =
        outputOf("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", "sine=d=1", "-f", "wav", "-"});
    ASSERT_TRUE(platform::writeFile(original, streamed));
    const Result<Tracks> tracks = open(original);
    ASSERT_TRUE(tracks);
    EXPECT_EQ(tracks->front()->sound()->length(), 44100);
}

TEST_F(QMWaveFormatTest, KeepsTheSpeakers) {
    for (const char *layout : {"5.1", "5.1(side)", "7.1", "7.1(wide)", "quad", "2.1", "4.0", "6.1"}) {
        SCOPED_TRACE(layout);
        outputOf("ffmpeg",
                 {"-v", "error", "-y", "-f", "lavfi", "-i",
                  QString("anoisesrc=d=0.1:r=48000,aformat=channel_layouts=%1").arg(layout), original});
        openAndSave();
        EXPECT_EQ(channelsOf(saved), channelsOf(original));
        EXPECT_TRUE(samplesOf(saved) == samplesOf(original));
    }
}

TEST_F(QMWaveFormatTest, PutsTracksWhereTheyAreHeard) {
    const auto track = [](int type, int channels, float value) {
        const std::vector<float> samples(size_t(100 * channels), value);
        const auto made = trackOf(dataOf(samples, channels, 48000));
        made->metadata()->setValue("type", type);
        return made;
    };
    const auto right = track(1, 1, 0.25F), left = track(0, 1, 0.5F), late = track(2, 1, 0.125F);
    late->setOffset(50);
    const struct {
        Tracks tracks;
        const char *channels;
    } cases[] = {
        {{right, left}, "2,unknown"}, // two channels need no layout
        {{left, right, late}, "3,3.0"},
        {{track(0, 2, 0), track(1, 2, 0)}, "4,quad"},
        {{track(2, 1, 0), track(2, 1, 0), track(2, 1, 0)}, "3,unknown"},
        {{track(0, 2, 0), track(1, 2, 0), track(6, 1, 0), track(7, 1, 0)}, "6,5.1"},
    };
    for (const auto &[tracks, channels] : cases) {
        metadata["QMBitdepth"] = 32;
        ASSERT_TRUE(save(tracks));
        EXPECT_EQ(channelsOf(saved), channels);
    }
    ASSERT_TRUE(save({right, left, late}));
    const QByteArray bytes = decoded(saved);
    const auto *samples = reinterpret_cast<const float *>(bytes.constData());
    ASSERT_EQ(bytes.size(), 150 * 3 * 4);
    EXPECT_EQ(std::vector<float>(samples, samples + 3), (std::vector<float>{0.5F, 0.25F, 0}));
    EXPECT_EQ(std::vector<float>(samples + 147 * 3, samples + 148 * 3), (std::vector<float>{0, 0, 0.125F}));
}

TEST_F(QMWaveFormatTest, KeepsMarkersAndTags) { keepsMarkersAndTags(); }

TEST_F(QMWaveFormatTest, TellsOtherProgramsTheAlbumAndTheGenre) {
    metadata = {{"QMAlbum", "Reel 7"}, {"QMGenre", "Folk"}};
    ASSERT_TRUE(save({silence({44100, 4, 1}, 100)}));
    EXPECT_THAT(tagsOf(saved), testing::AllOf(HasSubstr("album=Reel 7"), HasSubstr("genre=Folk")));
}

TEST_F(QMWaveFormatTest, KeepsChapters) { keepsChapters(); }

TEST_F(QMWaveFormatTest, AddsNoEmptyTag) {
    outputOf("sox", {"-n", "-b", "16", original, "synth", "0.1", "noise"});
    openAndSave();
    EXPECT_FALSE(platform::readFile(saved)->contains("ID3"));
}

TEST_F(QMWaveFormatTest, ChangesTagsWithoutTouchingTheRest) {
    const QStringList kinds[] = {
        {"pcm_s32le", "-write_bext", "1"}, // samples that floats can't hold
        {"adpcm_ima_wav"},
        {"pcm_s24le", "-ac", "3", "-rf64", "always"},
    };
    for (const QStringList &kind : kinds) {
        SCOPED_TRACE(kind.join(' ').toStdString());
        outputOf("ffmpeg", QStringList{"-v", "error", "-y", "-f", "lavfi", "-i", "anoisesrc=d=1", "-metadata",
                                       "title=Old", "-c:a"} +
                               kind + QStringList{original});
        changesTagsAlone();
        EXPECT_EQ(platform::readFile(original)->contains("bext"), kind.contains("-write_bext"));
    }
    // Refuses markers that are counted at another rate than that of the file.
    EXPECT_FALSE(QMWaveFormat().setMetadata({{"QMResample", true}}, original, original, *task));
}

/// Writes silence as a hole in the file, which takes no room on the disk.
class LongWriter : public QMWaveWriter {
public:
    void writeSilence(int64_t bytes) { file().SetMarker(bytes, CStream::Relative); }
};

TEST_F(QMWaveFormatTest, WritesFilesThatAreLongerThanWavCanBe) {
    const QMSoundQuality quality(48000, 4, 4);
    constexpr int64_t Frames = 700'000'000;
    const std::vector<float> end(4 * 100, 0.5F);
    metadata = tags();
    metadata["QMBitdepth"] = 16;
    LongWriter writer;
    int64_t blockBytes = 1 << 20;
    ASSERT_TRUE(writer.startWriteFile(saved, metadata));
    ASSERT_TRUE(writer.startWriteData(0, quality, blockBytes));
    writer.writeSilence((Frames - 100) * 8);
    ASSERT_TRUE(writer.writeBlock(end.data(), int64_t(end.size()) * 4));
    ASSERT_TRUE(writer.endWriteData());
    ASSERT_TRUE(writer.endWrite());

    const std::string info = outputOf("sndfile-info", {saved}).toStdString();
    EXPECT_THAT(info, HasSubstr("RF64"));
    EXPECT_THAT(info, HasSubstr("Frames      : 700000000"));
    const QByteArray probed =
        outputOf("ffprobe", {"-v", "error", "-show_entries", "stream=duration_ts:format_tags=title", saved});
    EXPECT_THAT(probed.toStdString(), HasSubstr("duration_ts=700000000"));
    EXPECT_THAT(probed.toStdString(), HasSubstr("title=Τίτλος"));

    // Reading the samples would take long, and only the metadata is of interest.
    task->cancel();
    const Result<Tracks> tracks = open(saved);
    ASSERT_FALSE(tracks);
    EXPECT_TRUE(tracks.error().isCancelled());
    EXPECT_EQ(metadata["QMComposer"], "Someone");
    EXPECT_EQ(markers(), Markers);
}

TEST_F(QMWaveFormatTest, OpensAllOfAFileWhoseSizeCountsFromZeroAgain) {
    constexpr int64_t Turn = int64_t(1) << 32, FrameBytes = 4, Frames = 100;
    outputOf("sox", {"-n", "-r", "48000", "-b", "16", "-c", "2", original, "trim", "0", "100s"});
    const QByteArray small = *platform::readFile(original);
    const qsizetype start = small.size() - Frames * FrameBytes;
    for (const QByteArray &behind : {QByteArray(), QByteArray("LIST\4\0\0\0INFO", 12)}) {
        ASSERT_TRUE(platform::writeFile(original, small.first(start)));
        QFile file(original);
        ASSERT_TRUE(file.open(QFile::ReadWrite));
        // Makes a hole, which takes no room on the disk.
        ASSERT_TRUE(file.resize(start + Turn + Frames * FrameBytes));
        file.seek(file.size());
        file.write(behind);
        file.close();
        const Result<Tracks> tracks = open(original);
        ASSERT_TRUE(tracks);
        EXPECT_EQ(tracks->front()->sound()->length(), Turn / FrameBytes + Frames);
    }
}

TEST_F(QMWaveFormatTest, OpensARecordingThatWasInterrupted) {
    const std::vector<float> second(48000, 0.25F);
    QMWaveWriter writer;
    int64_t blockBytes = 1 << 20;
    ASSERT_TRUE(writer.startWriteFile(saved, {}));
    ASSERT_TRUE(writer.startWriteData(0, {48000, 4, 1}, blockBytes));
    for (int i = 0; i < 5; i++)
        ASSERT_TRUE(writer.writeBlock(second.data(), 48000 * 4));
    const Result<Tracks> tracks = open(saved);
    ASSERT_TRUE(tracks);
    EXPECT_GE(tracks->front()->sound()->length(), 3 * 48000);

    // The place for the long sizes is still empty.
    outputOf("ffmpeg",
             {"-v", "error", "-f", "lavfi", "-i", "anoisesrc=d=1:r=48000", "-rf64", "always", original});
    QByteArray file = *platform::readFile(original);
    const qsizetype sizes = file.indexOf("ds64") + 8;
    ASSERT_TRUE(platform::writeFile(original, file.replace(sizes, 28, QByteArray(28, '\0'))));
    const Result<Tracks> others = open(original);
    ASSERT_TRUE(others);
    EXPECT_EQ(others->front()->sound()->length(), 48000);
}

TEST_F(QMWaveFormatTest, FindsChunksWhereAByteWasForgotten) {
    outputOf("ffmpeg", {"-v", "error", "-f", "lavfi", "-i", "anoisesrc=d=1:r=48000", original});
    QByteArray file = *platform::readFile(original);
    file.insert(file.indexOf("data"), QByteArray("Some\3\0\0\0odd", 11));
    file.replace("RIFF", "BW64");
    ASSERT_TRUE(platform::writeFile(original, file));
    const Result<Tracks> tracks = open(original);
    ASSERT_TRUE(tracks);
    EXPECT_EQ(tracks->front()->sound()->length(), 48000);
}

TEST_F(QMWaveFormatTest, KeepsFloatsBeyondFullScaleButNothingThatIsNoNumber) {
    constexpr float Infinite = std::numeric_limits<float>::infinity();
    metadata["QMBitdepth"] = 32;
    const std::vector<float> loud = {1.5F, -2, std::nanf(""), Infinite};
    const auto asSamples = [](const QByteArray &bytes) {
        const auto *samples = reinterpret_cast<const float *>(bytes.constData());
        return std::vector<float>(samples, samples + bytes.size() / 4);
    };
    ASSERT_TRUE(save({trackOf(dataOf(loud))}));
    const std::vector<float> expected = {1.5F, -2, 0, 0};
    EXPECT_EQ(asSamples(decoded(saved)), expected);

    QByteArray file = *platform::readFile(saved);
    const qsizetype samples = file.indexOf("data") + 8;
    std::memcpy(file.data() + samples, loud.data(), 16);
    ASSERT_TRUE(platform::writeFile(saved, file));
    EXPECT_EQ(asSamples(floatsOf(*open(saved)->front())), expected);
}

TEST_F(QMWaveFormatTest, PutsTracksOfOtherRatesAndVolumesSideBySide) {
    const auto steadyTrack = [](double rate) {
        return trackOf(dataOf(std::vector<float>(size_t(rate), 0.5F), 1, rate));
    };
    const auto muted = steadyTrack(48000), quick = steadyTrack(48000), last = steadyTrack(8000);
    muted->metadata()->setValue("mute", true);
    metadata["QMBitdepth"] = 32;
    ASSERT_TRUE(save({muted, quick, last}));
    EXPECT_EQ(outputOf("soxi", {"-r", saved}).trimmed(), "8000");
    const QByteArray bytes = decoded(saved);
    ASSERT_EQ(bytes.size(), 8000 * 3 * 4);
    const auto *middle = reinterpret_cast<const float *>(bytes.constData()) + 4000 * 3;
    EXPECT_EQ(std::count(middle, middle + 3, 0.0F), 1);
    EXPECT_NEAR(middle[0] + middle[1] + middle[2], 1, 0.001);
}

TEST_F(QMWaveFormatTest, WritesNothingBehindAnEmptySound) {
    metadata = tags();
    ASSERT_TRUE(save({silence({44100, 4, 1}, 0)}));
    EXPECT_THAT(tagsOf(saved), HasSubstr("title=Τίτλος"));
    EXPECT_EQ(decoded(saved).size(), 0);
}

TEST_F(QMWaveFormatTest, ConvertsTheRateToTheLastFrame) {
    metadata = {{"QMResample", true},
                {"QMResampleRate", 48000.0},
                {"QMMarkerList", platform::archivedValue(std::make_shared<QMMarkerList>(
                                     QMMarkerList::Markers{{"A", 44100, 0}}))}};
    ASSERT_TRUE(save({silence({44100, 4, 2}, 441'000)}));
    EXPECT_EQ(outputOf("soxi", {"-s", saved}).trimmed(), "480000");
    ASSERT_TRUE(open(saved));
    EXPECT_EQ(markers()[0].position, 48000);
}

TEST_F(QMWaveFormatTest, DithersFromWhereSamplesHaveMoreBits) {
    constexpr int Half = 600'000; // more than a block
    std::vector<float> samples(2 * Half, 1000 * 0x1p-15F);
    std::fill(samples.begin() + Half, samples.end(), 1000.25F * 0x1p-15F);
    ASSERT_TRUE(save({trackOf(dataOf(samples))}));
    const QByteArray bytes = samplesOf(saved);
    const auto *written = reinterpret_cast<const int16_t *>(bytes.constData());
    ASSERT_EQ(bytes.size(), 4 * Half);
    EXPECT_EQ(std::count(written, written + Half, 1000), Half);
    const double sum = std::accumulate(written + Half, written + 2 * Half, 0.0);
    EXPECT_NEAR(sum / Half, 1000.25, 0.01);
}

TEST_F(QMWaveFormatTest, KnowsHowMuchOfTheSoundWasTooLoud) {
    const auto writer = QMWaveFormat().writer();
    ASSERT_TRUE(writer->writeTracks({trackOf(dataOf(std::vector(100, -2.0F)))}, saved, {}, *task));
    EXPECT_EQ(writer->peak(), 2);
}

TEST_F(QMWaveFormatTest, TellsWhenTheDiskIsFull) {
    const std::vector<float> samples(1 << 18);
    QMWaveWriter writer;
    int64_t blockBytes = 1 << 20;
    ASSERT_TRUE(writer.startWriteFile("/dev/full", {}));
    Result<> result = writer.startWriteData(0, {48000, 4, 1}, blockBytes);
    for (int i = 0; i < 3 && result; i++)
        result = writer.writeBlock(samples.data(), int64_t(samples.size()) * 4);
    ASSERT_FALSE(result);
    EXPECT_EQ(result.error().code, ENOSPC);
    const Result<> ended = writer.endWriteData();
    ASSERT_FALSE(ended);
    EXPECT_EQ(ended.error(), result.error());
}

TEST_F(QMWaveFormatTest, TellsOfAFileWithoutItsEnd) { tellsOfAFileWithoutItsEnd("wav"); }

TEST_F(QMWaveFormatTest, BearsASizeThatCountsTheHeadToo) {
    outputOf("sox", {"-n", "-b", "16", original, "synth", "0.1"});
    QByteArray file = platform::readFile(original).value();
    qToLittleEndian(quint32(file.size()), file.data() + file.indexOf("data") + 4);
    ASSERT_TRUE(platform::writeFile(original, file));
    const auto reader = QMWaveFormat().reader();
    ASSERT_TRUE(reader->readSoundFromFile(original, metadata, *task));
    EXPECT_FALSE(reader->missesParts());
}

TEST_F(QMWaveFormatTest, BearsDamagedFiles) {
    std::vector<QByteArray> files;
    for (const QStringList &kind :
         {QStringList{"-c:a", "pcm_s16le", "-metadata", "title=Title"}, QStringList{"-c:a", "adpcm_ima_wav"},
          QStringList{"-c:a", "adpcm_ms"}, QStringList{"-c:a", "pcm_f32le", "-ac", "6", "-rf64", "always"}}) {
        outputOf("ffmpeg", QStringList{"-v", "error", "-y", "-f", "lavfi", "-i", "sine=d=0.05"} + kind +
                               QStringList{original});
        files.push_back(platform::readFile(original).value());
    }
    metadata = tags();
    ASSERT_TRUE(save({silence({44100, 4, 3}, 100)}));
    files.push_back(platform::readFile(saved).value());

    std::mt19937 random(7);
    for (int i = 0; i < 600; i++) {
        QByteArray file = files[random() % files.size()];
        const auto headers = uint32_t(std::min<qsizetype>(file.size(), 600));
        for (uint32_t changes = random() % 4; changes > 0; changes--)
            file[random() % headers] = char(random() % 3 ? random() : 0xFF * (random() % 2));
        if (random() % 3 == 0)
            file.truncate(random() % file.size());
        ASSERT_TRUE(platform::writeFile(original, file));
        if (const Result<Tracks> tracks = open(original))
            for (const auto &track : *tracks)
                EXPECT_LE(track->sound()->length(), 8 * file.size());
    }
}

TEST_F(QMWaveFormatTest, TurnsMetadataIntoSettings) {
    for (const auto &[bits, depth] : {std::pair(20, 24), {12, 16}, {33, 32}, {1, 8}, {0, 8}})
        EXPECT_EQ(QMWaveFormat().settingsFromMetadata({{"QMBitdepth", bits}})["bitdepth"], depth);
    const QVariantMap settings = QMWaveFormat().settingsFromMetadata({});
    EXPECT_EQ(settings["bitdepth"], 16);
    EXPECT_EQ(settings["resampleRate"], 44100.0);
    EXPECT_EQ(settings["resample"], false);
    EXPECT_FALSE(settings.contains("formatID"));

    QVariantMap chosen = {{"QMWaveCodecID", "old"}, {"QMTitle", "Title"}};
    QMWaveFormat().putSettings(settings, chosen);
    EXPECT_FALSE(chosen.contains("QMWaveCodecID"));
    EXPECT_EQ(QMWaveFormat().settingsFromMetadata(chosen), settings);
}

TEST_F(QMWaveFormatTest, LetsTheUserChooseTheSamples) {
    const QVariantMap before = {{"QMTitle", "Title"}, {"QMBitdepth", 24}, {"QMWaveCodecID", 7}};
    const auto choose = [&](const QString &button) {
        metadata = before;
        QTimer::singleShot(0, [&, button] {
            QWidget *dialog = dialogInFront();
            EXPECT_EQ(dialog->windowTitle(), "WAV Settings");
            auto *formats = dialog->findChild<QComboBox *>("formats");
            auto *depths = dialog->findChild<QComboBox *>("depths");
            EXPECT_EQ(formats->currentText(), "None");
            EXPECT_EQ(depths->currentText(), "24 bit");
            type(formats, "A");
            EXPECT_FALSE(depths->isEnabled());
            click(dialog, button);
        });
        return QMWaveFormat().settingsForMetadata(metadata);
    };
    EXPECT_FALSE(choose("Cancel"));
    EXPECT_EQ(metadata, before);
    EXPECT_TRUE(choose("OK"));
    EXPECT_EQ(metadata["QMWaveCodecID"], platform::fourChars("alaw"));
    EXPECT_EQ(metadata["QMBitdepth"], 24);
    EXPECT_EQ(metadata["QMTitle"], "Title");
    ASSERT_TRUE(save({silence({8000, 4, 1}, 10)}));
    EXPECT_THAT(factsOf(saved), HasSubstr("pcm_alaw"));
}
