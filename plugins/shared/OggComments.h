#pragma once

#include "framework/formats/FileParts.h"
#include "platform/base/Result.h"
#include "platform/system/FileTypes.h"
#include "plugins/shared/VorbisComments.h"

#include <QByteArrayView>
#include <functional>
#include <optional>

/// How the first packet of a FLAC stream begins in an Ogg file.
inline constexpr char FlacInOgg[] = "\x7F"
                                    "FLAC";

/// Whether an Ogg file that begins so has a stream whose header begins with that name.
bool isOggOf(QByteArrayView beginning, QByteArrayView codec);

/// What a file of Ogg Vorbis or Opus says about its sound.
struct OggSound {
    double rate = 0; ///< of Opus: that of the original
    VorbisComments comments;
    std::vector<FilePart> others; ///< that lie beside it, as in a film

    /// Nothing: something else lies in the file.
    static std::optional<OggSound> read(const QString &path);
};

/// Copies a file of Ogg Vorbis or Opus with those comments that a function makes of the old ones. The sound
/// stays as it is. Fails where something else lies in the file. The other function hears how much is done,
/// and answers whether to stop.
platform::Result<> copyWithComments(const QString &path, const QString &copy, platform::FileType type,
                                    const std::function<VorbisComments(const OggSound &)> &change,
                                    const std::function<bool(double)> &progress);

/// The same for all packets before the sound. The function answers whether it could change them.
platform::Result<> copyOggWithHeaders(const QString &path, const QString &copy, platform::FileType type,
                                      const std::function<bool(std::vector<QByteArray> &)> &change,
                                      const std::function<bool(double)> &progress);
