#pragma once

#include "framework/formats/QMCodecFormat.h"
#include "framework/formats/SoundPieces.h"

#include <memory>
#include <span>
#include <vector>

class CFile;
class CSoundDecoder;
class CSoundEncoder;

/// A codec, which may have several formats. It, a decoder and an encoder are all that has to be written:
/// QMGenericFormat makes formats of them that the editor can use.
class CFilePlug {
public:
    virtual ~CFilePlug() = default;

    virtual std::vector<CFormatDescriptor> GetFormats() const = 0;
    /// Lets the user choose among a format's settings. No: the user cancelled. The main thread's.
    virtual bool EditPersonalData(QVariantMap &settings, const CFormatDescriptor &format) const;

    // The file is open, and outlives them.
    virtual std::unique_ptr<CSoundDecoder> CreateSoundDecoder(CFile &file) const = 0;
    virtual std::unique_ptr<CSoundEncoder> CreateSoundEncoder(CFile &file,
                                                              const CFormatDescriptor &format) const = 0;
};

/// Reads one file, on a worker's thread.
class CSoundDecoder {
public:
    virtual ~CSoundDecoder() = default;

    /// Answers the quality of the samples that follow, and adds to the metadata what the file says.
    virtual platform::Result<QMSoundQuality> StartReadSound(QVariantMap &metadata) = 0;
    /// A quicker way to the same samples, for files that are whole as far as one can see yet.
    virtual std::optional<SoundPieces> pieces() const { return {}; }
    /// The next interleaved frames, as many as come together, and none at the end. They stay the decoder's.
    using Block = std::span<const std::byte>;
    virtual platform::Result<Block> ReadBlock() = 0;

    /// The mask of the channels, as WAV files have it and in their order. 0: the usual speakers.
    virtual uint32_t speakers() const { return 0; }
    /// How many frames the damaged file has lost just before that block, or at its end.
    virtual int64_t missingFrames() const { return 0; }
};

/// Writes one file, on a worker's thread.
class CSoundEncoder {
public:
    virtual ~CSoundEncoder() = default;

    /// Comes first where there are more than two channels, which are in the order of WAV files.
    virtual void setSpeakers(uint32_t /*mask*/) {}

    /// The metadata has all settings of the format.
    virtual platform::Result<> StartSaveSound(const QMSoundQuality &quality, const QVariantMap &metadata) = 0;
    /// Interleaved frames as floats, whatever the quality; full scale is 1.
    virtual platform::Result<> SaveBlock(const float *samples, int64_t frames) = 0;
    virtual platform::Result<> FinishSaveSound() = 0;
};
