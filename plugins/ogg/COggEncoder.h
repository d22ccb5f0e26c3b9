#pragma once

#include "framework/formats/CFilePlug.h"

#include <QCoreApplication>
#include <vorbis/codec.h>

/// Writes an Ogg Vorbis file.
class COggEncoder : public CSoundEncoder {
    Q_DECLARE_TR_FUNCTIONS(COggEncoder)
public:
    /// What decides how much is kept of the sound ("QMOggencodingtype").
    enum EncodingType { AverageBitRate, VariableBitRate, Quality };

    explicit COggEncoder(CFile &file);
    ~COggEncoder() override;

    platform::Result<> StartSaveSound(const QMSoundQuality &quality, const QVariantMap &metadata) override;
    platform::Result<> SaveBlock(const float *samples, int64_t frames) override;
    platform::Result<> FinishSaveSound() override;

private:
    bool setUp(const QMSoundQuality &quality, const QVariantMap &metadata);
    void writeHeaders(const QVariantMap &metadata);
    void writePackets();
    void writePages(int (*next)(ogg_stream_state *, ogg_page *));

    CFile &_file;
    vorbis_info _info;
    vorbis_dsp_state _analysis = {};
    vorbis_block _block = {};
    ogg_stream_state _stream = {};
};
