#include "app/formats/PlainFormat.h"

#include "app/formats/AIFFTags.h"
#include "app/formats/PlainReader.h"
#include "app/formats/QMAIFFFormatController.h"
#include "app/formats/QMRingBufferWriter.h"
#include "app/formats/SampleDecoder.h"
#include "app/formats/WaveTags.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/QMid3Converter.h"
#include "framework/formats/Speakers.h"
#include "platform/system/UserDefaults.h"

#include <algorithm>

bool PlainFormat::settingsForMetadata(QVariantMap &metadata, const QMSoundQuality &) const {
    QMAIFFFormatController dialog(settingsName(), codecs());
    dialog.setWindowTitle(tr("%1 Settings").arg(localizedFormatName()));
    dialog.doSetSettings(settingsFromMetadata(metadata));
    if (!dialog.runModal())
        return false;
    putSettings(dialog.settings(), metadata);
    return true;
}

QStringList PlainFormat::encodingKeys() const { return {key::CodecId, "QMWaveCodecID"}; }

std::optional<QVariantMap> PlainFormat::metadataForFile(const QString &path) const {
    return static_cast<PlainReader &>(*reader()).readMetadata(path);
}

SoundEncoding PlainFormat::encodingFor(const QVariantMap &metadata, const QMSoundQuality &quality) const {
    const QVariantMap settings = settingsFromMetadata(metadata);
    return {.isLossless = !settings.contains("formatID"),
            .rate = settings["resample"].toBool() ? settings["resampleRate"].toDouble() : quality.rate(),
            .bits = settings["bitdepth"].toInt()};
}

QStringList PlainFormat::unfaithfulReasons(const Tracks &tracks, const QVariantMap &metadata) const {
    QStringList reasons;
    if (tracks.size() > 1 && !speakersForTracks(tracks).kept)
        reasons += tr("The tracks will become channels of one file, and not a mix. For that, choose Track > "
                      "Bounce to New Document first.");
    return reasons + volumesLost(tracks) + movieLost(metadata) + clipsLost(tracks) + envelopesLost(tracks) +
           effectsLost(tracks);
}

/// Copies the file with new metadata. Leaves this to the base class if the file has another rate than the
/// sound, at which markers are counted.
platform::Result<> PlainFormat::copyWithMetadata(const QVariantMap &metadata, const QString &path,
                                                 const QString &copy, QMProcessing &task) const {
    if (metadata["QMResample"].toBool())
        return QMSoundFormat::copyWithMetadata(metadata, path, copy, task);
    const std::unique_ptr<QMSoundFormatWriter> made = writer();
    auto &writer = static_cast<QMRingBufferWriter &>(*made);
    const QVariantMap before = metadataForFile(path).value_or(QVariantMap());
    QVariantMap tags = QMid3Converter::withUnknownTags(metadata, before);
    for (const char *others : {KeptWaveInfo, KeptAiffChunks, TagInForm, TextsOfFile})
        tags[others] = before[others];
    if (platform::Result<> started = writer.startWriteFile(copy, tags); !started)
        return started;
    if (platform::Result<> copied = writer.copySamples(path, markersIn(before) == markersIn(tags), task);
        !copied)
        return copied;
    return writer.endWrite();
}

QVariantMap PlainFormat::settingsFromMetadata(const QVariantMap &metadata) const {
    QVariantMap settings = {
        {"saveMetadata", metadata.value("QMSaveMetadata", true).toBool()},
        {"resample", metadata["QMResample"].toBool()},
        {"dither", !platform::UserDefaults::standard().boolean("QMNoDither")},
        {"bitdepth", std::clamp((metadata.value(key::BitDepth, 16).toInt() + 7) / 8 * 8, 8, 32)},
        {"resampleRate", metadata.value("QMResampleRate", 44100.0).toDouble()},
    };
    // The codec may be that of a file in another format, from which the sound came.
    const QVariant codec = metadata[codecKey()];
    if (const auto known = codecs(); std::ranges::find(known, codec.toUInt()) != known.end())
        settings["formatID"] = codec;
    return settings;
}

std::vector<uint32_t> PlainFormat::codecs() const { return {SampleDecoder::ALaw, SampleDecoder::MuLaw}; }

void PlainFormat::putSettings(const QVariantMap &settings, QVariantMap &metadata) const {
    const std::pair<const char *, QString> keys[] = {
        {"formatID", codecKey()},    {"saveMetadata", "QMSaveMetadata"}, {"resample", "QMResample"},
        {"bitdepth", key::BitDepth}, {"resampleRate", "QMResampleRate"}, {"dither", "QMDither"}};
    for (const auto &[setting, key] : keys) {
        if (settings.contains(setting))
            metadata[key] = settings[setting];
        else
            metadata.remove(key);
    }
}
