#pragma once

#include "framework/formats/CFilePlug.h"
#include "plugins/shared/ChannelMix.h"
#include "plugins/shared/OggPages.h"

#define OV_EXCLUDE_STATIC_CALLBACKS
#include <QCoreApplication>
#include <optional>
#include <vorbis/vorbisfile.h>

/// Reads Ogg Vorbis files as floats. A file may be a chain of several files: the later ones are converted to
/// the format of the first.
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
    static size_t read(void *to, size_t size, size_t count, void *decoder);
    void measureHole(int64_t jump);

    CFile &_file;
    std::optional<OggPages> _pages;
    QByteArrayView _unread; ///< the part of the last page that the library hasn't read yet
    OggVorbis_File _vorbis = {};
    bool _open = false;
    QMSoundQuality _quality;
    int _link = -1;                 ///< the index in the chain of the file from which the last samples came
    std::optional<ChannelMix> _mix; ///< for that file
    std::vector<float> _block;
    int64_t _missing = 0; ///< the number of frames missing before the block
    /// Whether frames are missing before the block, but their number isn't known yet.
    bool _hasHole = false;
};
