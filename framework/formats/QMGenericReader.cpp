#include "framework/formats/QMGenericReader.h"

#include "framework/base/CFile.h"
#include "framework/formats/Speakers.h"
#include "framework/model/QMDataFragment.h"
#include "framework/model/QMSoundStorer.h"
#include "framework/services/QMProcessing.h"
#include "platform/base/Errors.h"

#include <algorithm>
#include <cstring>
#include <deque>

using platform::Result;

namespace {

using Block = CSoundDecoder::Block;

/// The speakers of files that don't tell them, by the number of channels: as WAV files order them.
constexpr uint32_t SpeakerMasks[] = {0, 0x4, 0x3, 0x7, 0x33, 0x37, 0x3F, 0x70F, 0x63F};

std::vector<TrackChannels> tracksOf(int channels) {
    const auto count = size_t(channels);
    return tracksForSpeakers(count < std::size(SpeakerMasks) ? SpeakerMasks[count] : 0, channels);
}

/// Makes a sound of blocks of any length.
class SoundFiller {
public:
    explicit SoundFiller(const QMSoundQuality &quality) :
        _storer(quality), _frameBytes(size_t(quality.sample())) {}

    void add(Block block) {
        const size_t room = size_t(_storer.capacity()) * _frameBytes;
        while (!block.empty()) {
            const Block part = block.first(std::min(block.size(), room - _filled));
            std::memcpy(_storer.buffers().samples<std::byte>(0) + _filled, part.data(), part.size());
            _filled += part.size();
            block = block.subspan(part.size());
            if (_filled == room)
                store();
        }
    }
    QMSoundData finish() {
        store();
        return _storer.finish();
    }

private:
    void store() {
        _storer.add(int64_t(_filled / _frameBytes));
        _filled = 0;
    }

    QMSoundStorer _storer;
    const size_t _frameBytes;
    size_t _filled = 0; ///< bytes of the storer's buffer
};

} // namespace

Result<QMSoundFormatReader::Tracks>
QMGenericReader::readSoundFromFile(const QString &path, QVariantMap &metadata, QMProcessing &task) try {
    CFile file(CFileRec(path), CFile::ReadOnly);
    if (!file.IsValid())
        return platform::errorWithCode(file.LastError());
    const std::unique_ptr<CSoundDecoder> decoder = _plug->CreateSoundDecoder(file);
    const Result<QMSoundQuality> quality = decoder->StartReadSound(metadata);
    if (!quality)
        return quality.error();
    if (!metadata.contains("QMBitdepth"))
        metadata["QMBitdepth"] = 8 * quality->bytes();

    const std::vector<TrackChannels> layout = tracksOf(quality->channels());
    std::deque<SoundFiller> sounds;
    for (const TrackChannels &track : layout)
        sounds.emplace_back(QMSoundQuality(quality->rate(), quality->bytes(), int(track.channels.size())));
    std::vector<std::byte> picked;
    for (;;) {
        const Result<Block> block = decoder->ReadBlock();
        if (!block)
            return block.error();
        if (block->empty())
            break;
        if (layout.size() == 1)
            sounds.front().add(*block);
        else
            for (size_t i = 0; i < layout.size(); i++) {
                pickChannels(*block, *quality, layout[i].channels, picked);
                sounds[i].add(picked);
            }
        if (task.progressTask(double(file.GetMarker()) / double(file.GetStreamLength())))
            return platform::Error::cancelled();
    }

    Tracks tracks;
    for (size_t i = 0; i < layout.size(); i++)
        tracks.push_back(trackForChannels(sounds[i].finish(), layout[i]));
    return tracks;
} catch (const QMStorageError &error) {
    return platform::errorWithText(error.what());
}
