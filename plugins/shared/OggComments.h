#pragma once

#include "framework/formats/FileParts.h"
#include "platform/base/Result.h"
#include "platform/system/FileTypes.h"
#include "plugins/shared/VorbisComments.h"

#include <QByteArrayView>
#include <functional>
#include <optional>

/// The beginning of the first packet of a FLAC stream in an Ogg file.
inline constexpr char FlacInOgg[] = "\x7F"
                                    "FLAC";

/// Returns whether an Ogg file with this beginning contains a stream whose header begins with the name of
/// that codec.
bool isOggOf(QByteArrayView beginning, QByteArrayView codec);

/// The information about the sound of an Ogg Vorbis or Opus file.
struct OggSound {
    double rate = 0; ///< for Opus, that of the original sound
    VorbisComments comments;
    std::vector<FilePart> others; ///< other parts of the file, such as those of a film

    /// Returns no value if the file has another format.
    static std::optional<OggSound> read(const QString &path);
};

/// Copies an Ogg Vorbis or Opus file with the comments that change returns. The sound stays unchanged. Fails
/// if the file has another format. Progress is called with the part that is done, and returns true to cancel.
platform::Result<> copyWithComments(const QString &path, const QString &copy, platform::FileType type,
                                    const std::function<VorbisComments(const OggSound &)> &change,
                                    const std::function<bool(double)> &progress);

/// Does the same for all packets before the sound. Change returns false if it can't change them.
platform::Result<> copyOggWithHeaders(const QString &path, const QString &copy, platform::FileType type,
                                      const std::function<bool(std::vector<QByteArray> &)> &change,
                                      const std::function<bool(double)> &progress);
