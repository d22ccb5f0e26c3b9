#pragma once

#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatReader.h"
#include "framework/formats/QMSoundFormatWriter.h"
#include "framework/model/QMMarkerList.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMTaskController.h"
#include "tests/support/Judge.h"

#include <QImage>
#include <QTemporaryDir>

/// Opens and saves files, and asks other programs about them.
template <class Format> class FormatTest : public testing::Test {
protected:
    using Tracks = QMSoundFormat::Tracks;
    template <class Result = void> using Result = platform::Result<Result>;

    Result<Tracks> open(const QString &path, const QMSoundFormat &format = Format()) {
        metadata.clear();
        return format.reader()->readSoundFromFile(path, metadata, *task);
    }
    Result<> save(const Tracks &tracks) { return save(tracks, saved, Format()); }
    Result<> save(const Tracks &tracks, const QString &path, const QMSoundFormat &format) {
        return format.writer()->writeTracks(tracks, path, metadata, *task);
    }
    /// Opens a file that some program made, and saves it again.
    void openAndSave() {
        const Result<Tracks> tracks = open(original);
        ASSERT_TRUE(tracks) << tracks.error().text.toStdString();
        const Result<> written = save(*tracks);
        ASSERT_TRUE(written) << written.error().text.toStdString();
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

/// A sum of the sound as it lies in a file.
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
