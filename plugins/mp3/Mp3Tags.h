#pragma once

#include "platform/base/FourChars.h"
#include "platform/base/Result.h"
#include "platform/system/FileTypes.h"

#include <QByteArray>
#include <QVariantMap>
#include <functional>

class CFile;

// The tags of an MP3 file: an ID3v2 tag before the audio, and an APE tag and an older ID3v1 tag behind it.
// All are optional.

inline constexpr platform::FileType Mp3FileType = {platform::fourChars("Mp3 "), platform::fourChars("VLPR")};

/// The position of the audio in a file, between its tags.
struct Mp3Audio {
    int64_t start, end;
    static Mp3Audio in(CFile &file);
};

/// Returns an empty map if the file can't be read.
QVariantMap readMp3Tags(const QString &path);

/// Returns the space that the ID3v2 tag of a new file needs, or 0 if it gets none.
int64_t bytesOfNewTag(const QVariantMap &metadata);

/// Copies the audio of a file into an existing empty file, with other tags. Tags without a metadata key stay
/// unchanged. Progress returns true to cancel.
platform::Result<> copyWithTags(const QString &path, const QString &copy, const QVariantMap &metadata,
                                const std::function<bool(double fraction)> &progress);

/// Writes the tags of a file that was just encoded: into the space that the encoder has reserved, or before
/// everything else. Seconds is the length of the sound, to which players limit it.
platform::Result<> putTags(const QString &path, const QVariantMap &metadata, double seconds);
