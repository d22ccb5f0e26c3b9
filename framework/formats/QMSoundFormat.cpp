#include "framework/formats/QMSoundFormat.h"

#include "framework/formats/FileParts.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/OtherSounds.h"
#include "framework/formats/OtherTags.h"
#include "framework/formats/QMSoundFormatFile.h"
#include "framework/formats/QMSoundFormatReader.h"
#include "framework/formats/QMSoundFormatWriter.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "platform/base/Errors.h"

#include <QMimeDatabase>
#include <algorithm>

using platform::Result;

std::unique_ptr<QMSoundFormatReader> QMSoundFormat::reader() const { return nullptr; }

std::unique_ptr<QMSoundFormatWriter> QMSoundFormat::writer() const { return nullptr; }

bool QMSoundFormat::keepsExtension(const QString &extension) const {
    return (validExtensions() + keptExtensions()).contains(extension, Qt::CaseInsensitive);
}

bool QMSoundFormat::settingsForMetadata(QVariantMap &, const QMSoundQuality &) const { return true; }

QVariantMap QMSoundFormat::metadataFrom(const std::shared_ptr<const QMSoundFormat> &other,
                                        QVariantMap metadata) const {
    if (other.get() == this)
        return metadata;
    for (const QString &key : other ? other->encodingKeys() : QStringList())
        metadata.remove(key);
    return withOtherTagsFor(otherTags(), metadata);
}

SoundEncoding QMSoundFormat::encodingFor(const QVariantMap &, const QMSoundQuality &quality) const {
    return {.rate = quality.rate(), .bits = 8 * quality.bytes()};
}

std::optional<QVariantMap> QMSoundFormat::metadataForFile(const QString &) const { return {}; }

Result<> QMSoundFormat::setMetadata(const QVariantMap &metadata, const QString &path,
                                    const QString &destination, QMProcessing &task) const {
    return replaceSoundFile(destination, [&](const QString &copy) {
        Result<> copied = copyWithMetadata(metadata, path, copy, task);
        return copied ? checkCopy(path, copy, task) : copied;
    });
}

Result<> QMSoundFormat::checkCopy(const QString &, const QString &, QMProcessing &) const { return {}; }

Result<> QMSoundFormat::copyWithMetadata(const QVariantMap &, const QString &, const QString &,
                                         QMProcessing &) const {
    return platform::errorWithText(tr("Files of this format have to be saved as a whole."));
}

QStringList QMSoundFormat::unfaithfulReasons(const Tracks &, const QVariantMap &metadata) const {
    return movieLost(metadata);
}

bool QMSoundFormat::mixes(const Tracks &tracks) const {
    const QStringList mixed = tracksMixed(tracks);
    return !mixed.isEmpty() && unfaithfulReasons(tracks, {}).contains(mixed.front());
}

QStringList QMSoundFormat::tracksMixed(const Tracks &tracks) {
    if (tracks.size() < 2)
        return {};
    const QStringList mixed = {tr("All tracks will be mixed into one.")};
    const auto isMuted = [](const auto &track) { return track->metadata()->value("mute").toBool(); };
    return std::ranges::any_of(tracks, isMuted) ? mixed + QStringList(tr("Muted tracks will be missing."))
                                                : mixed;
}

QStringList QMSoundFormat::movieLost(const QVariantMap &metadata) {
    if (!metadata.contains(key::Film))
        return {};
    return QStringList(sentenceFor(FilePart::Picture)) + otherSoundsLost(metadata) +
           partsOfFilmLost(metadata);
}

QStringList QMSoundFormat::clipsLost(const Tracks &tracks) {
    if (std::ranges::all_of(tracks, [](const auto &track) { return track->gaps().empty(); }))
        return {};
    return {tr("The clips of a track will be joined.")};
}

QStringList QMSoundFormat::envelopesLost(const Tracks &tracks) {
    if (std::ranges::all_of(tracks, [](const auto &track) { return !track->isShaped(); }))
        return {};
    return {tr("Volume envelopes will become part of the sound.")};
}

QStringList QMSoundFormat::effectsLost(const Tracks &tracks) {
    if (std::ranges::all_of(tracks, [](const auto &track) { return track->effects().empty(); }))
        return {};
    return {tr("The effects of a track will become part of the sound.")};
}

QStringList QMSoundFormat::volumesLost(const Tracks &tracks) {
    const auto isAsLoud = [](const auto &track) {
        return !track->metadata()->value("mute").toBool() &&
               track->metadata()->value("volume").toFloat() == 1;
    };
    if (tracks.size() < 2 || std::ranges::all_of(tracks, isAsLoud))
        return {};
    return {tr("Muted tracks will be silent for good, and the volumes of tracks become part of the sound.")};
}

QStringList QMSoundFormat::markersLost(const QVariantMap &metadata, size_t kept) {
    if (markersIn(metadata).size() <= kept)
        return {};
    return {kept > 0 ? tr("Only the first %L1 markers fit into the file.").arg(kept)
                     : tr("Markers will be lost.")};
}

QStringList QMSoundFormat::artworkLost(const QVariantMap &metadata) {
    if (!metadata.contains(key::Artwork))
        return {};
    return {tr("The cover picture will be lost.")};
}

QIcon QMSoundFormat::icon() const {
    const QMimeType type =
        QMimeDatabase().mimeTypeForFile("sound." + defaultExtension(), QMimeDatabase::MatchExtension);
    return QIcon::fromTheme(type.iconName(), QIcon::fromTheme(type.genericIconName()));
}

QString QMSoundFormat::stringForFormat(uint32_t code) {
    if (code == platform::StreamDescription::LinearPcm)
        return "PCM";
    if (code == platform::fourChars("fl32"))
        return tr("32-bit float");
    return QString::fromLatin1(platform::lettersOf(code)).trimmed();
}
