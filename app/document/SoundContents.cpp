#include "app/document/SoundContents.h"

#include "app/document/Changes.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatWriter.h"
#include "framework/model/QMTrack.h"

using platform::Result;

SoundContents SoundContents::copy() const {
    SoundContents copy = *this;
    for (auto &track : copy.tracks)
        track = track->duplicateTrack();
    return copy;
}

Result<> writeContents(const SoundContents &contents, const QString &path, const SaveChoice &choice,
                       QMProcessing &task, float *peak) {
    const QVariantMap metadata = choice.format->metadataFrom(contents.origin, contents.metadata);
    const auto writer = choice.format->writer();
    Result<> written =
        writer->writeTracks(contents.tracks, path, withChanges(metadata, choice.changes), task);
    if (peak)
        *peak = writer->peak();
    return written;
}
