#pragma once

#include "framework/formats/QMCodecFormat.h"
#include "framework/formats/SoundPieces.h"

#include <memory>
#include <span>
#include <vector>

class CFile;
class CSoundDecoder;
class CSoundEncoder;

/// A codec, which may support several formats. Implement this class, a decoder and an encoder:
/// QMGenericFormat turns them into formats for the editor.
class CFilePlug {
public:
    virtual ~CFilePlug() = default;

    virtual std::vector<CFormatDescriptor> GetFormats() const = 0;
    /// Lets the user edit the settings of a format. Returns false if the user cancels. Main thread only.
    virtual bool EditPersonalData(QVariantMap &settings, const CFormatDescriptor &format) const;

    // Both get an open file, which stays valid for longer than the decoder or encoder.
    virtual std::unique_ptr<CSoundDecoder> CreateSoundDecoder(CFile &file) const = 0;
    virtual std::unique_ptr<CSoundEncoder> CreateSoundEncoder(CFile &file,
                                                              const CFormatDescriptor &format) const = 0;
};

/// Reads one file, on a worker thread.
class CSoundDecoder {
public:
    virtual ~CSoundDecoder() = default;

    /// Returns the quality of the samples that follow, and adds the file's tags to the metadata.
    virtual platform::Result<QMSoundQuality> StartReadSound(QVariantMap &metadata) = 0;
    /// Returns a faster way to the same samples, if the file seems to be undamaged.
    virtual std::optional<SoundPieces> pieces() const { return {}; }
    /// Returns the next interleaved frames: any number of them, and none at the end. They stay valid until
    /// the next call.
    using Block = std::span<const std::byte>;
    virtual platform::Result<Block> ReadBlock() = 0;

    /// Returns the speakers of the channels as the mask of a WAV file, in whose order the channels are. 0
    /// means the usual speakers.
    virtual uint32_t speakers() const { return 0; }
    /// Returns how many frames of a damaged file are missing just before the last block, or at the end of the
    /// file.
    virtual int64_t missingFrames() const { return 0; }
};

/// Writes one file, on a worker thread.
class CSoundEncoder {
public:
    virtual ~CSoundEncoder() = default;

    /// Called first if there are more than two channels, which are in the order of WAV files.
    virtual void setSpeakers(uint32_t /*mask*/) {}

    /// The metadata contains all settings of the format.
    virtual platform::Result<> StartSaveSound(const QMSoundQuality &quality, const QVariantMap &metadata) = 0;
    /// Writes interleaved frames: always floats, with full scale at 1, whatever the quality.
    virtual platform::Result<> SaveBlock(const float *samples, int64_t frames) = 0;
    /// Called now and then while a recording goes on. Encoders that hold back more than a second of sound
    /// write it into the file.
    virtual platform::Result<> flush() { return {}; }
    virtual platform::Result<> FinishSaveSound() = 0;
};
