#pragma once

#include "framework/formats/CFilePlug.h"

#include <FLAC/stream_decoder.h>
#include <QCoreApplication>
#include <optional>

/// Reads a FLAC file as floats. Of a damaged one it reads what is whole.
class CFLACDecoder : public CSoundDecoder {
    Q_DECLARE_TR_FUNCTIONS(CFLACDecoder)
public:
    explicit CFLACDecoder(CFile &file);
    ~CFLACDecoder() override;

    platform::Result<QMSoundQuality> StartReadSound(QVariantMap &metadata) override;
    platform::Result<Block> ReadBlock() override;

private:
    struct Callbacks;

    platform::Result<> decodeFrame();
    platform::Error damaged() const;

    CFile &_file;
    FLAC__StreamDecoder *const _decoder;
    QVariantMap _metadata;
    std::optional<QMSoundQuality> _quality; ///< what the file says, or else its first frame
    bool _changed = false;                  ///< a frame had another one
    std::vector<float> _samples;            ///< of the next frame; none at the end
    std::vector<float> _block;              ///< of the last one
};
