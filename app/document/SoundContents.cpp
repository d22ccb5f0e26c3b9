#include "app/document/SoundContents.h"

#include "app/document/Changes.h"
#include "framework/formats/FileParts.h"
#include "framework/formats/MetadataKeys.h"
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

bool isMono(const SoundContents &contents) {
    return std::ranges::all_of(contents.tracks,
                               [](const auto &track) { return track->sound()->quality().channels() == 1; });
}

/// The file that is going to be written.
struct NewFile {
    QVariantMap metadata;
    SoundEncoding encoding = {}; ///< where there are tracks

    NewFile(const SoundContents &contents, const SaveChoice &choice) :
        metadata(metadataFor(contents, choice)) {
        if (pictureFor(contents, *choice.format, contents.tracks.empty()) == FilmPicture::NotMissed)
            metadata.remove(key::Film);
        if (!contents.tracks.empty())
            encoding = choice.format->encodingFor(metadata, qualityOf(contents));
    }
};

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

/// Returns what the new file lacks, apart from the quality of the sound.
QStringList thingsLost(const SoundContents &contents, const SaveChoice &choice, const NewFile &file) {
    QVariantMap metadata = file.metadata;
    QStringList losses = choice.format->unfaithfulReasons(contents.tracks, metadata);
    if (contents.tracks.empty()) // the file's sound won't be written, and stays as it is
        return losses;
    const bool isOtherKind = choice.format != contents.origin;
    if (isOtherKind)
        forgetPart(metadata, FilePart::Encoding); // the user has chosen another encoding
    if (contents.isOriginal && keepsTag(choice.format->otherTags(), QMid3Converter::UnknownTags))
        forgetPart(metadata, FilePart::TimedLyrics);
    if (!file.encoding.isLossless) // a lossy encoding loses more than the depth
        forgetPart(metadata, FilePart::FineSamples);
    losses += partsLost(metadata);
    if (file.encoding.bits > 24)
        losses.replaceInStrings(sentenceFor(FilePart::FineSamples),
                                Texts::tr("The samples will be rounded to 32-bit floats."));
    if (metadata[QMSoundFormat::MoreThanStereo].toBool())
        losses += isMono(contents)
                      ? Texts::tr("All sounds and channels of the original will become one mono sound.")
                      : Texts::tr("All sounds and channels of the original will become one sound in stereo.");
    if (isOtherKind)
        losses += otherTagsLost(contents.metadata, choice.format->otherTags());
    losses.removeDuplicates();
    return losses;
}

QStringList soundLost(const SoundContents &contents, const SaveChoice &choice, const SoundEncoding &now,
                      const QString &path) {
    const double rate = qualityOf(contents).rate();
    const bool replaces = contents.file.isSameFile(FileState::of(path));
    QStringList losses;
    constexpr double LowestUsual = 8000; // sounds with a lower rate are measurements, whose rate matters
    const bool changesRate = now.rate < rate || (now.rate > rate && rate < LowestUsual);
    if (changesRate && !(replaces && now.rate == contents.encoding.rate))
        losses += Texts::tr("The sample rate will be %L1 Hz.").arg(now.rate);
    const bool isTold = hasPart(contents.metadata, FilePart::FineSamples);
    const int bits = isTold ? 0 : contents.metadata[key::BitDepth].toInt();
    if (replaces)
        losses += qualityLost(contents.encoding, now, bits);
    else if (contents.encoding.isLossless && now.isLossless &&
             !choice.changes.contains(key::BitDepth)) // which would be the user's choice
        losses += qualityLost({.bits = bits}, now, bits);
    return losses;
}

} // namespace

FilmPicture pictureFor(const SoundContents &contents, const QMSoundFormat &format, bool isCopied) {
    const QVariantMap &metadata = contents.metadata;
    if (!metadata.contains(key::Film))
        return FilmPicture::NotMissed;
    if (!isCopied && format.keepsFilm(metadata))
        return isFilmThere(metadata) ? FilmPicture::Kept : FilmPicture::Lost;
    if (!contents.file.isSameFile(FileState::of(metadata[key::Film].toString())))
        return FilmPicture::NotMissed;
    return isCopied ? FilmPicture::Kept : FilmPicture::Lost;
}

QStringList thingsLost(const SoundContents &contents, const SaveChoice &choice) {
    return thingsLost(contents, choice, {contents, choice});
}

QStringList lossesOf(const SoundContents &contents, const SaveChoice &choice, const QString &path) {
    const NewFile file(contents, choice);
    const QStringList things = thingsLost(contents, choice, file);
    return contents.tracks.empty() ? things : things + soundLost(contents, choice, file.encoding, path);
}

bool canRewriteWithoutLoss(const SoundContents &contents, const SaveChoice &choice) {
    if (contents.tracks.empty())
        return true;
    const NewFile file(contents, choice);
    return file.encoding.isLossless && partsLost(file.metadata).isEmpty() &&
           !file.metadata.contains(key::Film) && !file.metadata[QMSoundFormat::MoreThanStereo].toBool();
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
