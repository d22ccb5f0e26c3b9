#pragma once

#include "framework/formats/OtherTags.h"
#include "platform/base/Result.h"
#include "platform/system/FileTypes.h"

#include <QVariantMap>

class QMProcessing;

/// The speakers, as the mask of a WAV file has them. Programs disagree where it is missing.
inline constexpr char SpeakersComment[] = "WAVEFORMATEXTENSIBLE_CHANNEL_MASK=";

/// Copies a FLAC file with other tags, markers and cover than it had before. The sound and all else stay as
/// they are. Fails where something else lies in the file.
platform::Result<> copyFlacWithTags(const QString &path, const QString &copy, platform::FileType type,
                                    const QVariantMap &metadata, const QVariantMap &before,
                                    QMProcessing &task);
