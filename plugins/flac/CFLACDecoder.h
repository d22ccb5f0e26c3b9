#pragma once

#include "framework/formats/CFilePlug.h"
#include "framework/model/QMMarkerList.h"
#include "plugins/shared/ChannelMix.h"
#include "plugins/shared/VorbisComments.h"

#include <FLAC/stream_decoder.h>
#include <QCoreApplication>
#include <optional>

/// Reads a FLAC file as floats, also one in an Ogg file. Of a damaged one it reads what is whole.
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
    VorbisComments _comments;   ///< with the pictures
    QVariantList _applications; ///< blocks of other programs
    std::optional<FLAC__StreamMetadata_StreamInfo> _info;
    std::optional<QMSoundQuality> _quality; ///< what the file says, or else its first frame
    QVariantMap _disc;                      ///< what a cue sheet says beside its tracks
    QMMarkerList::Markers _tracks;          ///< of a disc
    std::optional<ChannelMix> _mix;         ///< of all frames from the first on that has another one
    QMSoundQuality _mixed;                  ///< of the last of these
    std::vector<float> _samples;            ///< of the next frame; none at the end
    std::vector<float> _block;              ///< of the last one
    int64_t _start = 0;                     ///< where the next frame belongs, by its own account
    int64_t _position = 0;                  ///< behind the last frame that was decoded. Files that were cut
                                            ///< without being encoded again begin somewhere, but are whole
    bool _damaged = false;                  ///< since then
    bool _broken = false;                   ///< the next frame is, and comes as silence
    int64_t _missingNext = 0;               ///< before the next frame
    int64_t _missing = 0;                   ///< before the last block
};
