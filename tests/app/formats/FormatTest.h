#pragma once

#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatReader.h"
#include "framework/formats/QMSoundFormatWriter.h"
#include "framework/model/QMMarkerList.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMTaskController.h"
#include "platform/system/Files.h"
#include "tests/support/Judge.h"

#include <QImage>
#include <QTemporaryDir>
#include <functional>
#include <gmock/gmock.h>

inline QByteArray samplesOf(const QString &path, const QStringList &as = {}) {
    return outputOf("sox", QStringList{"-V1", path, "-t", "raw"} + as + QStringList{"-"});
}

inline std::string factsOf(const QString &path) {
    const QString entries = "stream=codec_name,sample_rate,channels,bits_per_sample";
    return outputOf("ffprobe", {"-v", "error", "-show_entries", entries, path}).toStdString();
}

inline std::string channelsOf(const QString &path) {
    return outputOf("ffprobe", {"-v", "error", "-show_entries", "stream=channels,channel_layout", "-of",
                                "csv=p=0", path})
        .trimmed()
        .toStdString();
}

inline std::string tagsOf(const QString &path) {
    return outputOf("ffprobe", {"-v", "error", "-show_entries", "format_tags", path}).toStdString();
}

inline QByteArray decoded(const QString &path) {
    return outputOf("ffmpeg", {"-v", "error", "-i", path, "-f", "f32le", "-"});
}

/// Returns a checksum of the encoded sound in a file.
inline QByteArray packetsOf(const QString &path) {
    return outputOf("ffmpeg", {"-v", "error", "-i", path, "-map", "0:a", "-c", "copy", "-f", "md5", "-"});
}

inline QByteArray floatsOf(const QMTrack &track) {
    QByteArray bytes(track.sound()->length() * track.sound()->quality().sample(), Qt::Uninitialized);
    track.sound()->readData(bytes.data(), 0, track.sound()->length());
    return bytes;
}

inline std::shared_ptr<QMTrack> silence(const QMSoundQuality &quality, int64_t frames) {
    return QMTrack::trackForSound(QMSound::soundWithSilenceOfQuality(quality, frames));
}

inline const QMMarkerList::Markers Markers = {{"Αρχή", 5, 0}, {"Even", 100, 3}, {"End", 3'000'000'000, 5}};

inline QVariantMap tags() {
    QImage artwork(4, 3, QImage::Format_RGB32);
    artwork.fill(Qt::red);
    return {{"QMTitle", "Τίτλος"},
            {"QMArtist", "日本語 🎵"},
            {"QMComposer", "Someone"},
            {"QMArtwork", artwork},
            {"QMMarkerList", platform::archivedValue(std::make_shared<QMMarkerList>(Markers))}};
}

/// Opens and saves files of a format, and has other programs check them.
template <class Format> class FormatTest : public testing::Test {
protected:
    using Tracks = QMSoundFormat::Tracks;
    template <class Result = void> using Result = platform::Result<Result>;

    Result<Tracks> open(const QString &path, const QMSoundFormat &format = Format()) {
        metadata.clear();
        return format.reader()->readSoundFromFile(path, metadata, *task);
    }
    /// Expects a reader to miss parts of a file that was cut off, but not of one that came through a pipe,
    /// whose header names a greater length.
    void tellsOfAFileWithoutItsEnd(const QString &type) {
        const QByteArray piped = outputOf("sox", {"-V1", "-n", "-b", "24", "-t", type, "-", "synth", "0.1"});
        outputOf("sox", {"-n", "-t", type, original, "synth", "0.1"});
        const QByteArray whole = platform::readFile(original).value();
        for (const auto &[file, isCut] :
             {std::pair(piped, false), {whole, false}, {whole.chopped(9), true}}) {
            ASSERT_TRUE(platform::writeFile(original, file));
            const auto reader = Format().reader();
            ASSERT_TRUE(reader->readSoundFromFile(original, metadata, *task));
            EXPECT_EQ(reader->missesParts(), isCut);
        }
    }
    Result<> save(const Tracks &tracks) { return save(tracks, saved, Format()); }
    Result<> save(const Tracks &tracks, const QString &path, const QMSoundFormat &format) {
        return format.writer()->writeTracks(tracks, path, metadata, *task);
    }
    /// Opens a file that another program made, and saves it again.
    void openAndSave() {
        const Result<Tracks> tracks = open(original);
        ASSERT_TRUE(tracks) << tracks.error().text.toStdString();
        const Result<> written = save(*tracks);
        ASSERT_TRUE(written) << written.error().text.toStdString();
    }
    /// Opens and saves noise in samples of every kind. Sox uses the first type for integers and the second
    /// for other samples. A function may make further checks each time.
    void keepsEverySample(const QString &integers, const QString &others,
                          const std::function<void()> &lookFurther = {}) {
        const struct {
            const char *bits, *encoding, *channels, *rate;
        } cases[] = {
            {"8", "", "1", "8000"},        {"16", "", "1", "44100"},    {"16", "", "2", "192000"},
            {"24", "", "2", "96000"},      {"24", "", "3", "48000"},    {"16", "", "6", "48000"},
            {"16", "", "7", "48000"},      {"24", "", "16", "48000"},   {"32", "float", "2", "44100"},
            {"32", "float", "5", "11025"}, {"8", "a-law", "2", "8000"}, {"8", "mu-law", "1", "8000"},
        };
        for (const auto &[bits, encoding, channels, rate] : cases) {
            SCOPED_TRACE(testing::Message() << bits << ' ' << encoding << ' ' << channels << ' ' << rate);
            const QStringList coding =
                *encoding ? QStringList{"-e", encoding, "-t", others} : QStringList{"-t", integers};
            outputOf("sox", QStringList{"-V1", "-n", "-b", bits, "-c", channels, "-r", rate} + coding +
                                QStringList{original, "synth", "1.3", "noise"});
            openAndSave();
            EXPECT_TRUE(samplesOf(saved) == samplesOf(original));
            EXPECT_EQ(factsOf(saved), factsOf(original));
            if (lookFurther)
                lookFurther();
        }
    }
    /// Saves tags and markers with sounds of several lengths, and opens them again. A function may make
    /// further checks each time.
    void keepsMarkersAndTags(const std::function<void()> &lookFurther = {}) {
        const QVariantMap written = tags();
        for (const int64_t frames : {0, 1, 1000}) {
            SCOPED_TRACE(frames);
            metadata = written;
            metadata["QMBitdepth"] = 8;
            ASSERT_TRUE(save({silence({44100, 4, 1}, frames)}));
            const std::string probed = tagsOf(saved);
            for (const char *tag : {"title=Τίτλος", "artist=日本語 🎵"})
                EXPECT_THAT(probed, testing::HasSubstr(tag));
            if (lookFurther)
                lookFurther();

            // The metadata of the file must be enough to write its tags again.
            const auto told = Format().metadataForFile(saved);
            ASSERT_TRUE(told);
            ASSERT_TRUE(Format().setMetadata(*told, saved, saved, *task));
            const Result<Tracks> tracks = open(saved);
            ASSERT_TRUE(tracks);
            EXPECT_EQ(tracks->front()->sound()->length(), frames);
            for (const char *key : {"QMTitle", "QMArtist", "QMComposer", "QMArtwork"})
                EXPECT_EQ(metadata[key], written[key]) << key;
            EXPECT_EQ(markers(), Markers);
        }
    }
    /// Changes the tags and markers of a file that another program made.
    void changesTagsAlone() {
        const QByteArray before = packetsOf(original);
        metadata = tags();
        ASSERT_TRUE(Format().setMetadata(metadata, original, original, *task));
        EXPECT_EQ(packetsOf(original), before);
        EXPECT_THAT(tagsOf(original), testing::HasSubstr("title=Τίτλος"));
        ASSERT_TRUE(open(original));
        for (const char *key : {"QMTitle", "QMComposer"})
            EXPECT_EQ(metadata[key], tags()[key]) << key;
        EXPECT_EQ(markers(), Markers);
    }
    /// Other programs store chapters in place of markers. They must open as markers and be saved as chapters.
    void keepsChapters() {
        const auto chapters = [&](const QString &path) {
            return outputOf("ffprobe", {"-v", "error", "-show_chapters", "-of", "csv=p=0", path})
                .toStdString();
        };
        outputOf("sox", {"-n", "-r", "8000", "-b", "16", original, "synth", "3", "noise"});
        outputOf("/usr/bin/python3", {"-c", R"(
import mutagen, sys
from mutagen.id3 import CHAP, CTOC, TIT2, WXXX
file = mutagen.File(sys.argv[1])
file.add_tags()
for number, name in enumerate(['One', 'Two']):
    file.tags.add(CHAP(element_id=name, start_time=1000 * number + 250, end_time=1000 * number + 900,
                       sub_frames=[TIT2(text=name), WXXX(url=name)]))
file.save())",
                                      original});
        const std::string before = chapters(original);
        EXPECT_THAT(before, testing::HasSubstr("1.250000,1900,1.900000,Two"));
        const Result<Tracks> tracks = open(original);
        ASSERT_TRUE(tracks);
        const QMMarkerList::Markers expected = {{"One", 2000, 0, 0, {{"QMLink", "One"}}},
                                                {"Two", 10'000, 0, 0, {{"QMLink", "Two"}}}};
        EXPECT_EQ(markers(), expected);

        metadata["QMTitle"] = "New";
        ASSERT_TRUE(Format().setMetadata(metadata, original, original, *task));
        EXPECT_EQ(chapters(original), before);
        ASSERT_TRUE(save(*tracks));
        EXPECT_THAT(chapters(saved), testing::HasSubstr("0.250000,1250,1.250000,One"));
        EXPECT_THAT(chapters(saved), testing::HasSubstr("1.250000,3000,3.000000,Two"));
        for (const QString &path : {original, saved}) {
            ASSERT_TRUE(open(path));
            EXPECT_EQ(markers(), expected);
        }
    }
    QMMarkerList::Markers markers() const {
        return platform::archivedObject<QMMarkerList>(metadata["QMMarkerList"])->markers();
    }

    QTemporaryDir folder;
    const QString extension = Format().defaultExtension();
    const QString original = folder.filePath("original." + extension),
                  saved = folder.filePath("saved." + extension);
    QVariantMap metadata;
    std::shared_ptr<QMTaskController> task = QMTaskController::taskWithName("Files");
};
