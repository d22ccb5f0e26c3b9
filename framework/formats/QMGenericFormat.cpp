#include "framework/formats/QMGenericFormat.h"

#include "framework/formats/QMGenericReader.h"
#include "framework/formats/QMGenericWriter.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "platform/system/UserDefaults.h"

void QMGenericFormat::addFormats(const Plug &plug) {
    for (const CFormatDescriptor &format : plug->GetFormats())
        QMSoundFormatManager::sharedInstance().addFormat(std::make_shared<QMGenericFormat>(plug, format));
}

QMSoundFormat::Properties QMGenericFormat::properties() const {
    return {.canWrite = _format.canWrite,
            .canMultiChannel = false,
            .hasSettings = !_format.settingsForm.isEmpty(),
            .maximalChannels = 2};
}

std::unique_ptr<QMSoundFormatReader> QMGenericFormat::reader() const {
    return std::make_unique<QMGenericReader>(_plug);
}

std::unique_ptr<QMSoundFormatWriter> QMGenericFormat::writer() const {
    return std::make_unique<QMGenericWriter>(_plug, _format);
}

bool QMGenericFormat::settingsForMetadata(QVariantMap &metadata, const QMSoundQuality &quality) const {
    QVariantMap settings = _format.settingsFor(metadata, quality);
    if (!_plug->EditPersonalData(settings, _format))
        return false;
    platform::UserDefaults::standard().setValue(_format.settingsKey, settings);
    metadata.insert(settings);
    return true;
}

QStringList QMGenericFormat::unfaithfulReasons(const Tracks &tracks, const QVariantMap &metadata) const {
    QStringList reasons =
        tracksMixed(tracks) + movieLost(metadata) + clipsLost(tracks) + envelopesLost(tracks);
    if (!_format.keepsMarkers)
        reasons += markersLost(metadata);
    if (!_format.keepsArtwork)
        reasons += artworkLost(metadata);
    return reasons;
}
