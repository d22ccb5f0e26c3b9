#pragma once

#include "platform/base/FourChars.h"
#include "platform/base/Result.h"
#include "platform/system/FileTypes.h"

#include <QByteArray>
#include <QVariantMap>
#include <functional>

// What an MP3 file says about its sound: an ID3v2 tag before the audio, an older ID3v1 tag behind it, or
// both.

inline constexpr platform::FileType Mp3FileType = {platform::fourChars("Mp3 "), platform::fourChars("VLPR")};

/// Empty when the file can't be read.
QVariantMap readMp3Tags(const QString &path);

/// The version of ID3v2 that the user wants: 2, 3 or 4. 0: ID3v1 is to do, and can.
int tagVersion(const QVariantMap &metadata);

/// The whole ID3v2 tag; nothing for version 0.
QByteArray leadingTag(const QVariantMap &metadata);

/// Writes the audio of a file with other tags into a file that exists and is empty. Progress answers yes to
/// cancel.
platform::Result<> copyWithTags(const QString &path, const QString &copy, const QVariantMap &metadata,
                                const std::function<bool(double fraction)> &progress);

/// Gives a file that was just encoded its tag: in the room that the encoder kept free, or before all else.
platform::Result<> putTags(const QString &path, const QVariantMap &metadata);
