#pragma once

#include "framework/model/QMSoundData.h"

#include <functional>
#include <optional>

class QMProcessing;

/// Decodes the sound of one file from any frame on, for one thread.
class PieceDecoder {
public:
    virtual ~PieceDecoder() = default;

    // Both return false where the file isn't what it seemed to be.

    /// Goes to a frame, from where the sound will be read up to another one.
    virtual bool seek(int64_t frame, int64_t end) = 0;
    /// Writes the next interleaved frames.
    virtual bool read(std::byte *to, int64_t frames) = 0;
};

/// A sound of which every decoder delivers the same samples, wherever it begins.
struct SoundPieces {
    QMSoundQuality quality; ///< of what is delivered: floats, or integers, where floats hold them all
    int64_t frames = 0;
    std::function<std::unique_ptr<PieceDecoder>()> createDecoder; ///< may return null, as if it had failed

    /// Decodes the sound on all cores. Returns nothing where that isn't worth it, where a decoder fails and
    /// when the user cancels: then the file is to be read from its beginning. Throws a QMStorageError.
    std::optional<QMSoundData> decode(QMProcessing &task) const;
};
