#pragma once

#include "framework/formats/CFilePlug.h"

#include <QCoreApplication>
#include <optional>
#include <vorbis/codec.h>

namespace key {
constexpr char OggType[] = "QMOggencodingtype"; ///< a COggEncoder::EncodingType
constexpr char OggQuality[] = "QMOggquality";   ///< an int: from 0 to 11, the best
} // namespace key

/// Writes an Ogg Vorbis file.
class COggEncoder : public CSoundEncoder {
    Q_DECLARE_TR_FUNCTIONS(COggEncoder)
public:
    /// The values of "QMOggencodingtype": the setting that determines the quality.
    enum EncodingType { AverageBitRate, VariableBitRate, Quality };

    /// Returns the quality ("QMOggquality") that gives similar files the same nominal bit rate as this one,
    /// or no value if the file was encoded in another way.
    static std::optional<int> qualityOf(const vorbis_info &file);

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
    std::vector<int> _order; ///< the position of each channel in the stream
    vorbis_dsp_state _analysis = {};
    vorbis_block _block = {};
    ogg_stream_state _stream = {};
};
