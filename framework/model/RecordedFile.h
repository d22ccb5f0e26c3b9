#pragma once

#include "framework/model/CTempFile.h"
#include "framework/model/QMSoundQuality.h"

/// What a WAV file begins with, up to its samples.
struct [[gnu::packed]] WaveHeader {
    WaveHeader() = default;
    explicit WaveHeader(const QMSoundQuality &quality);

    bool isWave() const;
    void setLength(int64_t bytesOfSamples);

    uint32_t form = 0, formBytes = 0, type = 0;
    // Programs look here when the others can't hold the sizes, and else skip it.
    uint32_t sizes = 0, sizesBytes = 0;
    int64_t longFormBytes = 0, longDataBytes = 0, frames = 0;
    uint32_t tables = 0;
    uint32_t format = 0, formatBytes = 0;
    uint16_t tag = 0, channels = 0;
    uint32_t rate = 0, bytesPerSecond = 0;
    uint16_t frameBytes = 0, bits = 0, extensionBytes = 0;
    uint32_t data = 0, dataBytes = 0;
};

/// A stretch of a recording, on the disk as it comes. At any time it is a WAV file that every program opens,
/// which is what a crash leaves. Positions count bytes of the samples.
class RecordedFile : public CTempFile {
public:
    static constexpr const char *Names = "Temp_Velm_*_*_*.wav"; ///< number, recording, start in it

    /// Throws a QMStorageError, as all that follows.
    RecordedFile(const QString &recording, int64_t start, const QMSoundQuality &quality);

    int64_t length() const { return _header.longDataBytes; }
    /// One thread alone adds to the file, and any number of them read what is there.
    void append(const void *samples, int64_t bytes);
    void read(void *to, int64_t position, int64_t bytes);

private:
    const bool _isUnsigned; ///< as single bytes are in WAV files
    WaveHeader _header;
};
