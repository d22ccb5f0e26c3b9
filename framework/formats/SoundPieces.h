#pragma once

#include "framework/model/QMSoundData.h"

#include <functional>
#include <optional>

class QMProcessing;

/// Decodes the sound of one file from any frame on. Used by one thread.
class PieceDecoder {
public:
    virtual ~PieceDecoder() = default;

    // Both return false if the file turns out to be damaged or of another kind.

    /// Goes to a frame. The sound will be read from there up to end.
    virtual bool seek(int64_t frame, int64_t end) = 0;
    /// Writes the next interleaved frames.
    virtual bool read(std::byte *to, int64_t frames) = 0;
};

/// A sound whose samples don't depend on where a decoder begins.
struct SoundPieces {
    /// The quality of the decoded samples: floats, or integers if floats can hold all of their values.
    QMSoundQuality quality;
    int64_t frames = 0;
    /// Creates a decoder. It may return null, which counts as a failure.
    std::function<std::unique_ptr<PieceDecoder>()> createDecoder;

    /// Decodes the sound on all cores. Returns no value if that isn't worthwhile, if a decoder fails, or if
    /// the user cancels: then read the file from its beginning. Throws a QMStorageError.
    std::optional<QMSoundData> decode(QMProcessing &task) const;
};
