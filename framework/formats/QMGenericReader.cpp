#include "framework/formats/QMGenericReader.h"

#include "framework/base/CFile.h"
#include "framework/model/QMDataFragment.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMSoundStorer.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMProcessing.h"
#include "platform/base/Errors.h"

#include <algorithm>

using platform::Result;

namespace {

/// Makes a sound of blocks of any length.
class SoundFiller {
public:
    explicit SoundFiller(const QMSoundQuality &quality) :
        _storer(quality), _frameBytes(size_t(quality.sample())) {}

    void add(CSoundDecoder::Block block) {
        const size_t room = size_t(_storer.capacity()) * _frameBytes;
        while (!block.empty()) {
            const CSoundDecoder::Block part = block.first(std::min(block.size(), room - _filled));
            std::ranges::copy(part, _storer.buffers().samples<std::byte>(0) + _filled);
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

    SoundFiller filler(*quality);
    for (;;) {
        const Result<CSoundDecoder::Block> block = decoder->ReadBlock();
        if (!block)
            return block.error();
        if (block->empty())
            break;
        filler.add(*block);
        if (task.progressTask(double(file.GetMarker()) / double(file.GetStreamLength())))
            return platform::Error::cancelled();
    }
    return Tracks{QMTrack::trackForSound(QMSound::soundWithData(filler.finish()))};
} catch (const QMStorageError &error) {
    return platform::errorWithText(error.what());
}
