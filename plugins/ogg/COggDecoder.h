#pragma once

#include "framework/formats/CFilePlug.h"
#include "plugins/shared/ChannelMix.h"

#define OV_EXCLUDE_STATIC_CALLBACKS
#include <QCoreApplication>
#include <optional>
#include <vorbis/vorbisfile.h>

/// Reads an Ogg Vorbis file as floats. Several files may lie one behind the other in it: those that follow
/// are converted to what the first one is.
class COggDecoder : public CSoundDecoder {
    Q_DECLARE_TR_FUNCTIONS(COggDecoder)
public:
    explicit COggDecoder(CFile &file) : _file(file) {}
    ~COggDecoder() override;

    platform::Result<QMSoundQuality> StartReadSound(QVariantMap &metadata) override;
    std::optional<SoundPieces> pieces() const override;
    platform::Result<Block> ReadBlock() override;
    int64_t missingFrames() const override { return _missing; }

private:
    void measureHole(int64_t jump);

    CFile &_file;
    OggVorbis_File _vorbis = {};
    bool _open = false;
    QMSoundQuality _quality;
    int _link = -1;                 ///< the file of the chain from which the last samples came
    std::optional<ChannelMix> _mix; ///< of that file
    std::vector<float> _block;
    int64_t _missing = 0; ///< before the block
    /// Something is missing before the block, and not yet known how much.
    bool _hasHole = false;
};
