#pragma once

#include "framework/formats/OtherTags.h"
#include "platform/base/Result.h"
#include "platform/system/FileTypes.h"

#include <QVariantMap>

class QMProcessing;

/// The comment with the speakers, as the mask of a WAV file. Programs interpret files without it differently.
inline constexpr char SpeakersComment[] = "WAVEFORMATEXTENSIBLE_CHANNEL_MASK=";

/// Removes the last markers if there are too many for a file. They are stored as comments, and decoders
/// refuse files with more than 100,000 of these.
QVariantMap withFittingMarkers(QVariantMap metadata);

/// Copies a FLAC file with other tags, markers and cover; before contains the present ones. Everything else,
/// including the sound, stays unchanged. Fails if the file has another format.
platform::Result<> copyFlacWithTags(const QString &path, const QString &copy, platform::FileType type,
                                    const QVariantMap &metadata, const QVariantMap &before,
                                    QMProcessing &task);
