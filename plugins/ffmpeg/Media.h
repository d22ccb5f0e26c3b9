#pragma once

#include "platform/base/Result.h"

#include <QString>
#include <QStringList>
#include <QVariantMap>
#include <vector>

class QMProcessing;

/// What ffprobe finds out about a file, before its sound is decoded.
struct Media {
    struct Stream {
        int index = 0;
        QString kind; ///< "audio", "video", "subtitle", …
        QString codec, profile, tag;
        bool isEnabled = false, isCover = false;
        double rate = 0;
        int channels = 0, bits = 0;
        int bitRate = 0;                ///< in bits a second; 0: not known
        int64_t first = 0, frames = -1; ///< of a sound: where it begins, and its length; -1: not known
        double seconds = 0;             ///< 0: not known
        QVariantMap tags;               ///< in small letters, such as its language

        bool isChapters() const { return kind == "data" && tag == "text"; }
        /// What a camera stored beside a film, but for a clock. Chapters may be subtitles, too.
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
    QVariantMap tags; ///< in small letters
    double seconds = 0;

    /// As openingOnly().
    static platform::Result<Media> read(const QString &path, QMProcessing &task,
                                        const QStringList &demuxer = {});

    /// Those that are heard: as far as a film has several, the enabled ones.
    std::vector<Stream> sounds() const;
    /// All others.
    std::vector<Stream> otherSounds() const;
    bool hasPicture() const;
    /// Has ffmpeg write what the file says of how it was made, and no other tags: TagLib puts these in.
    QStringList factArguments() const;
};

/// What ffmpeg and ffprobe get before any other argument. They open nothing but that one file, whatever it
/// holds and whatever it is called. They find out by themselves what it is, unless they get its demuxer.
QStringList openingOnly(const QString &path, const QStringList &demuxer = {});
/// The same for a file of chapters that the editor wrote.
QStringList openingChapters(const QString &path);

/// Has ffmpeg do what it is told, until it ends.
platform::Result<> runFFMpeg(const QStringList &arguments, QMProcessing &task);
