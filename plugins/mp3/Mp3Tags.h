#pragma once

#include "platform/base/FourChars.h"
#include "platform/base/Result.h"
#include "platform/system/FileTypes.h"

#include <QByteArray>
#include <QVariantMap>
#include <functional>

class CFile;

// What an MP3 file says about its sound: an ID3v2 tag before the audio, an APE tag and an older ID3v1 tag
// behind it, or some of them.

inline constexpr platform::FileType Mp3FileType = {platform::fourChars("Mp3 "), platform::fourChars("VLPR")};

/// Where the audio of a file lies, between its tags.
struct Mp3Audio {
    int64_t start, end;
    static Mp3Audio in(CFile &file);
};

/// Empty when the file can't be read.
QVariantMap readMp3Tags(const QString &path);

/// The room that the ID3v2 tag of a new file needs. 0: it gets none.
int64_t bytesOfNewTag(const QVariantMap &metadata);

/// Writes the audio of a file with other tags into a file that exists and is empty. What the metadata has no
/// keys for stays as it is in the file. Progress answers yes to cancel.
platform::Result<> copyWithTags(const QString &path, const QString &copy, const QVariantMap &metadata,
                                const std::function<bool(double fraction)> &progress);

/// Gives a file that was just encoded its tags: in the room that the encoder kept free, or before all else.
/// Of so many seconds of sound, players hear nothing more than that.
platform::Result<> putTags(const QString &path, const QVariantMap &metadata, double seconds);
