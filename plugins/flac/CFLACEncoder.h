#pragma once

#include "framework/formats/CFilePlug.h"
#include "plugins/flac/FlacRuns.h"

#include <FLAC/stream_encoder.h>
#include <QCoreApplication>
#include <optional>

/// Writes a FLAC file. Samples of up to 24 bits come back as they were.
class CFLACEncoder : public CSoundEncoder {
    Q_DECLARE_TR_FUNCTIONS(CFLACEncoder)
public:
    explicit CFLACEncoder(CFile &file);
    ~CFLACEncoder() override;

    void setSpeakers(uint32_t mask) override { _speakers = mask; }
    platform::Result<> StartSaveSound(const QMSoundQuality &quality, const QVariantMap &metadata) override;
    platform::Result<> SaveBlock(const float *samples, int64_t frames) override;
    platform::Result<> FinishSaveSound() override;

private:
    bool isOgg() const;
    void configure(FLAC__StreamEncoder *encoder) const;
    bool start();
    void addCueSheet();
    platform::Result<> result(bool done) const;

    CFile &_file;
    FLAC__StreamEncoder *const _encoder; ///< of an Ogg file; else it writes only what comes first
    std::optional<FlacRuns> _runs;
    std::vector<FLAC__StreamMetadata *> _blocks; ///< which the encoder uses
    uint32_t _speakers = 0;
    int _channels = 0;
    int _bits = 0;
    int _level = 0;
    double _rate = 0;
    int64_t _frames = 0;
    QVariantMap _metadata;
    qsizetype _sheetBytes = 0;         ///< of a cue sheet, which has its place before the sound
    std::vector<FLAC__int32> _samples; ///< a block
};
