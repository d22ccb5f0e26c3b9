#pragma once

#include "platform/base/Result.h"

#include <QString>
#include <QStringList>
#include <QVariantMap>
#include <vector>

class QMProcessing;

/// The facts about a file that ffprobe finds before its sound is decoded.
struct Media {
    struct Stream {
        int index = 0;
        QString kind; ///< "audio", "video", "subtitle", …
        QString codec, profile, tag;
        bool isEnabled = false, isCover = false;
        double rate = 0;
        int channels = 0, bits = 0;
        int bitRate = 0; ///< in bits a second; 0 if unknown
        /// The beginning and the length of a sound in frames. The length is negative if it is unknown. Where
        /// there is a picture, the beginning is that in the film, whose times may begin later than 0.
        int64_t first = 0, frames = -1;
        /// Only valid in MPEG-4 files, which then may be longer than they say.
        bool isInFragments = false;
        double seconds = 0; ///< 0 if unknown
        QVariantMap tags;   ///< with keys in small letters, such as the language

        bool isChapters() const { return kind == "data" && tag == "text"; }
        /// Returns true for data that a camera stored with a film, but not for time codes, and not for
        /// subtitles, which may be chapters.
        bool isOwnData() const {
            return kind == "data" && !QStringList{"text", "tx3g", "tmcd"}.contains(tag);
        }
    };
    struct Chapter {
        double seconds;
        QString name;
    };
    std::vector<Stream> streams;
    std::vector<Chapter> chapters;
    QVariantMap tags; ///< with keys in small letters
    double seconds = 0;

    /// The demuxer is that of openingOnly().
    static platform::Result<Media> read(const QString &path, QMProcessing &task,
                                        const QStringList &demuxer = {});

    /// Returns the sounds that are played together. If a film has several, these are the enabled ones, but
    /// only the first one of several languages.
    std::vector<Stream> sounds() const;
    /// Returns all sounds that aren't in sounds().
    std::vector<Stream> otherSounds() const;
    bool hasPicture() const;
    /// Returns facts about the recording, such as its place, by their names in ffmpeg.
    QVariantMap facts() const;
};

/// Returns arguments that make ffmpeg write these facts, but no other tags. TagLib adds those.
QStringList factArguments(const QVariantMap &facts);

/// Returns the first arguments for ffmpeg and ffprobe. They make them open only that file, whatever its
/// content and name are. The format is detected unless a demuxer is given.
QStringList openingOnly(const QString &path, const QStringList &demuxer = {});
/// Returns the same for a file of chapters that the editor has written.
QStringList openingChapters(const QString &path);

/// Runs ffmpeg, and waits until it ends.
platform::Result<> runFFMpeg(const QStringList &arguments, QMProcessing &task);
