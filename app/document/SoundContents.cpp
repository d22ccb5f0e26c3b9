#include "app/document/SoundContents.h"

#include "app/document/Changes.h"
#include "framework/formats/FileParts.h"
#include "framework/formats/OtherTags.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatWriter.h"
#include "framework/formats/QMid3Converter.h"
#include "framework/formats/SameSound.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"

#include <QCoreApplication>
#include <algorithm>
#include <cmath>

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
    QVariantMap metadata = contents.metadata;
    metadata[SameSound] = contents.isOriginal;
    return withChanges(choice.format->metadataFrom(contents.origin, metadata), choice.changes);
}

QMSoundQuality qualityOf(const SoundContents &contents) { return contents.tracks.back()->sound()->quality(); }

/// Returns which quality the old file has and the new one, which replaces it, won't have.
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

QStringList thingsLost(const SoundContents &contents, const SaveChoice &choice) {
    QVariantMap metadata = metadataFor(contents, choice);
    QStringList losses = choice.format->unfaithfulReasons(contents.tracks, metadata);
    if (contents.tracks.empty()) // the file's sound won't be written, and stays as it is
        return losses;
    const bool isOtherKind = choice.format != contents.origin;
    const SoundEncoding now = choice.format->encodingFor(metadata, qualityOf(contents));
    if (isOtherKind)
        forgetPart(metadata, FilePart::Encoding); // the user has chosen another encoding
    if (contents.isOriginal && keepsTag(choice.format->otherTags(), QMid3Converter::UnknownTags))
        forgetPart(metadata, FilePart::TimedLyrics);
    if (!now.isLossless) // a lossy encoding loses more than the depth
        forgetPart(metadata, FilePart::FineSamples);
    losses += partsLost(metadata);
    if (now.bits > 24)
        losses.replaceInStrings(sentenceFor(FilePart::FineSamples),
                                Texts::tr("The samples will be rounded to 32-bit floats."));
    if (isOtherKind)
        losses += otherTagsLost(contents.metadata, choice.format->otherTags());
    losses.removeDuplicates();
    return losses;
}

QStringList lossesOf(const SoundContents &contents, const SaveChoice &choice, const QString &path) {
    const QStringList losses = thingsLost(contents, choice);
    if (contents.tracks.empty())
        return losses;
    const double rate = qualityOf(contents).rate();
    const SoundEncoding now = choice.format->encodingFor(metadataFor(contents, choice), qualityOf(contents));
    const bool replaces = contents.file.isSameFile(FileState::of(path));
    QStringList changes;
    constexpr double LowestUsual = 8000; // sounds with a lower rate are measurements, whose rate matters
    const bool changesRate = now.rate < rate || (now.rate > rate && rate < LowestUsual);
    if (changesRate && !(replaces && now.rate == contents.encoding.rate))
        changes += Texts::tr("The sample rate will be %L1 Hz.").arg(now.rate);
    const bool isTold = hasPart(contents.metadata, FilePart::FineSamples);
    const int bits = isTold ? 0 : contents.metadata["QMBitdepth"].toInt();
    if (replaces)
        changes += qualityLost(contents.encoding, now, bits);
    // Unless the user has chosen this depth.
    else if (now.isLossless && !choice.changes.contains("QMBitdepth"))
        changes += qualityLost({.bits = bits}, now, bits);
    return losses + changes;
}

bool staysWholeWrittenAnew(const SoundContents &contents, const SaveChoice &choice) {
    if (contents.tracks.empty())
        return true;
    const QVariantMap metadata = metadataFor(contents, choice);
    return choice.format->encodingFor(metadata, qualityOf(contents)).isLossless &&
           partsLost(metadata).isEmpty() && !metadata.contains("QMQuickTimeMovie") &&
           !metadata[QMSoundFormat::MoreThanStereo].toBool();
}

double cutOff(float peak, const SoundEncoding &origin) {
    const double least = origin.isLossless ? 0.1 : 2, excess = 20 * std::log10(double(std::max(peak, 1.0F)));
    return excess < least ? 0 : excess;
}

Result<> writeContents(const SoundContents &contents, const QString &path, const SaveChoice &choice,
                       QMProcessing &task, const MayCutOff &mayCutOff) {
    const auto writer = choice.format->writer();
    writer->setCheck([&, &written = *writer] {
        const double excess = cutOff(written.peak(), contents.encoding);
        return excess == 0 || !mayCutOff || mayCutOff(excess);
    });
    return writer->writeTracks(contents.tracks, path, metadataFor(contents, choice), task);
}
