#include "framework/formats/QMGenericReader.h"

#include "framework/base/CFile.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/SoundEncoding.h"
#include "framework/formats/TrackFiller.h"
#include "framework/model/QMDataFragment.h"
#include "framework/services/QMProcessing.h"
#include "platform/base/Errors.h"

using platform::Result;

Result<QMSoundFormatReader::Tracks>
QMGenericReader::readSoundFromFile(const QString &path, QVariantMap &metadata, QMProcessing &task) try {
    CFile file(CFileRec(path), CFile::ReadOnly);
    if (!file.IsValid())
        return platform::errorWithCode(file.LastError());
    const std::unique_ptr<CSoundDecoder> decoder = _plug->CreateSoundDecoder(file);
    const Result<QMSoundQuality> quality = decoder->StartReadSound(metadata);
    if (!quality)
        return quality.error();
    metadata[key::BitDepth] = bitDepthOf(metadata, *quality);

    const std::vector<TrackChannels> layout = tracksInFile(decoder->speakers(), quality->channels());
    const std::optional<SoundPieces> pieces = layout.size() == 1 ? decoder->pieces() : std::nullopt;
    if (const std::optional<QMSoundData> sound = pieces ? pieces->decode(task) : std::nullopt)
        return Tracks{trackForChannels(*sound, layout.front())};

    TrackFiller tracks(*quality, decoder->speakers());
    for (;;) {
        const Result<CSoundDecoder::Block> block = decoder->ReadBlock();
        if (!block)
            return block.error();
        if (decoder->missingFrames() > 0)
            notePartsMissing();
        if (block->empty())
            return tracks.finish();
        tracks.addMissing(decoder->missingFrames());
        tracks.add(*block);
        if (task.progressTask(double(file.GetMarker()) / double(file.GetStreamLength())))
            return platform::Error::cancelled();
    }
} catch (const QMStorageError &error) {
    return platform::errorWithText(error.what());
}
