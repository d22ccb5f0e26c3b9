#include "framework/formats/QMCodecFormat.h"

#include "framework/dialogs/QMFormatController.h"
#include "framework/formats/FileParts.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/Speakers.h"
#include "platform/system/UserDefaults.h"

#include <algorithm>

QVariantMap CFormatDescriptor::settingsFor(const QVariantMap &metadata, const QMSoundQuality &quality) const {
    QVariantMap chosen = settings;
    if (const QVariantMap last = platform::UserDefaults::standard().value(settingsKey).toMap();
        !last.isEmpty())
        for (const QString &key : settings.keys())
            chosen[key] = last.value(key, chosen[key]);
    if (chosen.contains(key::BitDepth)) // more bits than the sound has would be useless
        chosen[key::BitDepth] = std::min(chosen[key::BitDepth].toInt(), 8 * quality.bytes());
    for (const QString &key : settings.keys())
        chosen[key] = metadata.value(key, chosen[key]);
    return chosen;
}

bool CFormatDescriptor::hasPlaces(uint32_t speakers, int channels) const {
    return channels <= maximalChannels && (keepsSpeakers || areUsualSpeakers(speakers, channels));
}

bool CFormatDescriptor::keepsApart(const QMSoundFormat::Tracks &tracks) const {
    const SpeakerOrder speakers = speakersForTracks(tracks);
    return tracks.size() > 1 && speakers.kept && hasPlaces(speakers.mask, int(speakers.order.size()));
}

QMSoundFormat::Properties QMCodecFormat::properties() const {
    return {.canWrite = _descriptor.canWrite,
            .canMultiChannel = _descriptor.maximalChannels > 2,
            .hasSettings = !_descriptor.settingsForm.isEmpty(),
            .canEditMetadata = _descriptor.canEditMetadata,
            .maximalChannels = _descriptor.maximalChannels};
}

bool QMCodecFormat::settingsForMetadata(QVariantMap &metadata, const QMSoundQuality &quality) const {
    QVariantMap settings = _descriptor.settingsFor(metadata, quality);
    if (!editSettings(settings))
        return false;
    platform::UserDefaults::standard().setValue(_descriptor.settingsKey, settings);
    metadata.insert(settings);
    return true;
}

bool QMCodecFormat::editSettings(QVariantMap &settings) const {
    return QMFormatController(_descriptor.settingsForm).runModalForPrefs(settings);
}

/// Leaves out the number of bits, which applies to all formats.
QStringList QMCodecFormat::encodingKeys() const {
    QStringList keys = _descriptor.settings.keys();
    keys.removeAll(key::BitDepth);
    return keys;
}

static constexpr int MostBits = 24; ///< for integers in a compressed file

SoundEncoding QMCodecFormat::encodingFor(const QVariantMap &metadata, const QMSoundQuality &quality) const {
    const QVariantMap settings = _descriptor.settingsFor(metadata, quality);
    const double highest = _descriptor.highestRate > 0 ? _descriptor.highestRate : quality.rate();
    const bool hasBitRate = encodingKeys().contains(key::BitRate);
    return {.isLossless = _descriptor.isLossless,
            .rate = std::clamp(quality.rate(), _descriptor.lowestRate, highest),
            .bits = std::min(settings[key::BitDepth].toInt(), MostBits),
            .bitRate = hasBitRate ? metadata[key::BitRate].toInt() : 0};
}

QStringList QMCodecFormat::unfaithfulReasons(const Tracks &tracks, const QVariantMap &metadata) const {
    QStringList reasons = clipsLost(tracks) + envelopesLost(tracks) + effectsLost(tracks);
    if (!keepsFilm(metadata) || !isFilmThere(metadata))
        reasons = movieLost(metadata) + reasons;
    reasons = (_descriptor.keepsApart(tracks) ? volumesLost(tracks) : tracksMixed(tracks)) + reasons;
    if (!_descriptor.keepsMarkers)
        reasons += markersLost(metadata);
    if (!_descriptor.keepsArtwork)
        reasons += artworkLost(metadata);
    return reasons;
}
