#pragma once

#include "framework/formats/CFilePlug.h"
#include "plugins/flac/FlacRuns.h"

#include <FLAC/stream_encoder.h>
#include <QCoreApplication>
#include <optional>

/// Writes FLAC files. Samples of up to 24 bits stay exact.
class CFLACEncoder : public CSoundEncoder {
    Q_DECLARE_TR_FUNCTIONS(CFLACEncoder)
public:
    explicit CFLACEncoder(CFile &file);
    ~CFLACEncoder() override;

    void setSpeakers(uint32_t mask) override { _speakers = mask; }
    platform::Result<> StartSaveSound(const QMSoundQuality &quality, const QVariantMap &metadata) override;
    platform::Result<> SaveBlock(const float *samples, int64_t frames) override;
    platform::Result<> flush() override { return result(!_runs || _runs->flush()); }
    platform::Result<> FinishSaveSound() override;

private:
    bool isOgg() const;
    void configure(FLAC__StreamEncoder *encoder) const;
    bool start();
    void addCueSheet();
    void writeApplications(const QByteArray &streamInfo);
    platform::Result<> result(bool done) const;

    CFile &_file;
    /// The encoder of an Ogg file. For other files, it only writes the blocks before the sound.
    FLAC__StreamEncoder *const _encoder;
    std::optional<FlacRuns> _runs;
    std::vector<FLAC__StreamMetadata *> _blocks; ///< in use by the encoder
    uint32_t _speakers = 0;
    int _channels = 0;
    int _bits = 0;
    int _level = 0;
    double _rate = 0;
    int64_t _frames = 0;
    QVariantMap _metadata;
    QVariantList _applications; ///< the blocks of other programs
    int64_t _soundAt = 0;       ///< behind all blocks
    qsizetype _sheetBytes = 0;  ///< the size of the cue sheet, for which space is reserved before the sound
    std::vector<FLAC__int32> _samples; ///< a buffer for one block
};
