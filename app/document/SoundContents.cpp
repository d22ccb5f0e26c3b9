#include "app/document/SoundContents.h"

#include "app/document/Changes.h"
#include "framework/formats/FileParts.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatWriter.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"

#include <QCoreApplication>
#include <algorithm>

using platform::Result;

SoundContents SoundContents::copy() const {
    SoundContents copy = *this;
    for (auto &track : copy.tracks)
        track = track->duplicateTrack();
    return copy;
}

namespace {

struct Texts {
    Q_DECLARE_TR_FUNCTIONS(SoundContents)
};

QVariantMap metadataFor(const SoundContents &contents, const SaveChoice &choice) {
    return withChanges(choice.format->metadataFrom(contents.origin, contents.metadata), choice.changes);
}

/// What the old file has of the sound, and the new one in its place won't.
QStringList qualityLost(const SoundEncoding &old, const SoundEncoding &now, int shownBits) {
    if (old.isLossless && !now.isLossless)
        return {Texts::tr("The sound is stored without any loss now, and will lose some of its quality.")};
    if (now.isLossless && now.bits < std::min(old.bits, shownBits))
        return {Texts::tr("The samples will have %1 bits in place of %2.").arg(now.bits).arg(old.bits)};
    if (!now.isLossless && now.bitRate > 0 && now.bitRate < old.bitRate)
        return {
            Texts::tr("The bit rate will be %1 kbit/s in place of %2.").arg(now.bitRate).arg(old.bitRate)};
    return {};
}

} // namespace

QStringList lossesOf(const SoundContents &contents, const SaveChoice &choice, const QString &path) {
    const QVariantMap metadata = metadataFor(contents, choice);
    QStringList losses = choice.format->unfaithfulReasons(contents.tracks, metadata);
    if (contents.tracks.empty()) // its sound stays as it is
        return losses;
    const QMSoundQuality quality = contents.tracks.back()->sound()->quality();
    const SoundEncoding now = choice.format->encodingFor(metadata, quality);
    const bool replaces = contents.file.isSameFile(FileState::of(path));
    if (now.rate < quality.rate() && !(replaces && now.rate == contents.encoding.rate))
        losses += Texts::tr("The sample rate will be %L1 Hz.").arg(now.rate);
    if (replaces)
        losses += qualityLost(contents.encoding, now, contents.metadata["QMBitdepth"].toInt());
    // Who saves a film or a WAV file under another name expects all of it there.
    if (replaces || choice.format == contents.origin)
        losses += partsLost(metadata);
    losses.removeDuplicates();
    return losses;
}

bool staysWholeWrittenAnew(const SoundContents &contents, const SaveChoice &choice) {
    if (contents.tracks.empty())
        return true;
    const QVariantMap metadata = metadataFor(contents, choice);
    return choice.format->encodingFor(metadata, contents.tracks.back()->sound()->quality()).isLossless &&
           partsLost(metadata).isEmpty() && !metadata.contains("QMQuickTimeMovie") &&
           !metadata[QMSoundFormat::MoreThanStereo].toBool();
}

Result<> writeContents(const SoundContents &contents, const QString &path, const SaveChoice &choice,
                       QMProcessing &task, float *peak) {
    const auto writer = choice.format->writer();
    Result<> written = writer->writeTracks(contents.tracks, path, metadataFor(contents, choice), task);
    if (peak)
        *peak = writer->peak();
    return written;
}
