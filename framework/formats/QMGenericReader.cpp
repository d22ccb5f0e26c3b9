#include "framework/formats/QMGenericReader.h"

#include "framework/base/CFile.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMSoundStorer.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMProcessing.h"
#include "platform/base/Errors.h"

using platform::Result;

/// Fills the room there is, unless the end comes first.
static Result<int64_t> readFrames(CSoundDecoder &decoder, const platform::AudioBuffers &to, int64_t room,
                                  int frameBytes) {
    int64_t frames = 0;
    while (frames < room) {
        const Result<int64_t> more = decoder.ReadBlock(to.after(frames * frameBytes)[0].data, room - frames);
        if (!more)
            return more;
        if (*more == 0)
            break;
        frames += *more;
    }
    return frames;
}

Result<QMSoundFormatReader::Tracks>
QMGenericReader::readSoundFromFile(const QString &path, QVariantMap &metadata, QMProcessing &task) {
    CFile file(CFileRec(path), CFile::ReadOnly);
    if (!file.IsValid())
        return platform::errorWithCode(file.LastError());
    const std::unique_ptr<CSoundDecoder> decoder = _plug->CreateSoundDecoder(file);
    const Result<QMSoundQuality> quality = decoder->StartReadSound(metadata);
    if (!quality)
        return quality.error();
    if (!metadata.contains("QMBitdepth"))
        metadata["QMBitdepth"] = 8 * quality->bytes();

    QMSoundStorer storer(*quality);
    for (;;) {
        const Result<int64_t> frames =
            readFrames(*decoder, storer.buffers(), storer.capacity(), quality->sample());
        if (!frames)
            return frames.error();
        storer.add(*frames);
        if (*frames < storer.capacity())
            break;
        if (task.progressTask(double(file.GetMarker()) / double(file.GetStreamLength())))
            return platform::Error::cancelled();
    }
    return Tracks{QMTrack::trackForSound(QMSound::soundWithData(storer.finish()))};
}
