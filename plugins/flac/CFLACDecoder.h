#pragma once

#include "framework/formats/CFilePlug.h"
#include "framework/model/QMMarkerList.h"
#include "plugins/shared/ChannelMix.h"
#include "plugins/shared/VorbisComments.h"

#include <FLAC/stream_decoder.h>
#include <QCoreApplication>
#include <optional>

/// Reads FLAC files as floats, also inside an Ogg file. Of a damaged file, it reads the intact parts.
class CFLACDecoder : public CSoundDecoder {
    Q_DECLARE_TR_FUNCTIONS(CFLACDecoder)
public:
    explicit CFLACDecoder(CFile &file);
    ~CFLACDecoder() override;

    platform::Result<QMSoundQuality> StartReadSound(QVariantMap &metadata) override;
    platform::Result<Block> ReadBlock() override;
    std::optional<SoundPieces> pieces() const override;
    uint32_t speakers() const override;
    int64_t missingFrames() const override { return _missing; }

private:
    struct Callbacks;

    bool start();
    void convert(const QMSoundQuality &quality, const FLAC__int32 *const channels[], int64_t frames,
                 float step);
    void finishMix();
    platform::Result<> decodeFrame();
    platform::Error damaged() const;

    CFile &_file;
    FLAC__StreamDecoder *const _decoder;
    bool _isOgg = false;
    VorbisComments _comments;   ///< including the pictures
    QVariantList _applications; ///< the blocks of other programs
    std::optional<FLAC__StreamMetadata_StreamInfo> _info;
    std::optional<QMSoundQuality> _quality; ///< from the header, or else from the first frame
    QVariantMap _disc;                      ///< the data of a cue sheet about the whole disc
    QMMarkerList::Markers _tracks;          ///< the tracks of the cue sheet
    std::optional<ChannelMix> _mix;         ///< set from the first frame on whose format differs
    QMSoundQuality _mixed;                  ///< the format of the last frame that was mixed
    std::vector<float> _samples;            ///< of the next frame; empty at the end
    std::vector<float> _block;              ///< the last block that was returned
    int64_t _start = 0;                     ///< the position of the next frame according to its header
    /// The position behind the last decoded frame. A file that was cut without encoding it again is intact,
    /// although its first position isn't 0.
    int64_t _position = 0;
    /// The byte behind that frame; 0 in an Ogg file. Where the file ends there, it is whole, although its
    /// header may tell of more: programs that cut files, or write into a pipe, leave the old number there.
    FLAC__uint64 _frameEnd = 0;
    bool _damaged = false;    ///< damage was found after that position
    bool _broken = false;     ///< the next frame is damaged, and is replaced by silence
    int64_t _missingNext = 0; ///< the number of frames missing before the next frame
    int64_t _missing = 0;     ///< the number of frames missing before the last block
};
