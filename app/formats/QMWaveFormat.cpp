#include "app/formats/QMWaveFormat.h"

#include "app/formats/QMWaveReader.h"
#include "app/formats/QMWaveWriter.h"
#include "platform/base/FourChars.h"
#include "platform/system/UserDefaults.h"

#include <algorithm>

using platform::fourChars;

std::vector<uint32_t> QMWaveFormat::fileTypes() const { return {fourChars("WAVE"), fourChars("WAV ")}; }

std::unique_ptr<QMSoundFormatReader> QMWaveFormat::reader() const { return std::make_unique<QMWaveReader>(); }

std::unique_ptr<QMSoundFormatWriter> QMWaveFormat::writer() const { return std::make_unique<QMWaveWriter>(); }

QStringList QMWaveFormat::unfaithfulReasons(const Tracks &tracks, const QVariantMap &metadata) const {
    QStringList reasons;
    if (tracks.size() > 1)
        reasons += tr("The tracks will become channels of one file.");
    return reasons + movieLost(metadata) + clipsLost(tracks) + envelopesLost(tracks);
}

QVariantMap QMWaveFormat::settingsFromMetadata(const QVariantMap &metadata) {
    QVariantMap settings = {
        {"saveMetadata", metadata.value("QMSaveMetadata", true).toBool()},
        {"resample", metadata["QMResample"].toBool()},
        {"dither", !platform::UserDefaults::standard().boolean("QMNoDither")},
        {"bitdepth", std::clamp((metadata.value("QMBitdepth", 16).toInt() + 7) / 8 * 8, 8, 32)},
        {"resampleRate", metadata.value("QMResampleRate", 44100.0).toDouble()},
    };
    if (const QVariant codec = metadata["QMWaveCodecID"]; codec.isValid())
        settings["formatID"] = codec;
    return settings;
}

void QMWaveFormat::putSettings(const QVariantMap &settings, QVariantMap &metadata) {
    const std::pair<const char *, const char *> keys[] = {
        {"formatID", "QMWaveCodecID"}, {"saveMetadata", "QMSaveMetadata"}, {"resample", "QMResample"},
        {"bitdepth", "QMBitdepth"},    {"resampleRate", "QMResampleRate"}, {"dither", "QMDither"}};
    for (const auto &[setting, key] : keys) {
        if (settings.contains(setting))
            metadata[key] = settings[setting];
        else
            metadata.remove(key);
    }
}
