#include "plugins/ffmpeg/QMAVFormat.h"

#include "framework/formats/CodecBundle.h"
#include "framework/formats/FileParts.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/formats/TrackSource.h"
#include "framework/model/QMDataFragment.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMTaskController.h"
#include "platform/base/Errors.h"
#include "platform/system/FileTypes.h"
#include "plugins/ffmpeg/MediaSettings.h"
#include "plugins/ffmpeg/Packets.h"
#include "plugins/ffmpeg/QMFFMpegReader.h"
#include "plugins/ffmpeg/QMFFMpegWriter.h"

using platform::Result;

void loadPlug() {
    for (const MediaKind &kind : MediaKind::all())
        QMSoundFormatManager::sharedInstance().addFormat(std::make_shared<QMAVFormat>(kind));
}

std::unique_ptr<QMSoundFormatReader> QMAVFormat::reader() const {
    return std::make_unique<QMFFMpegReader>(_kind);
}

std::unique_ptr<QMSoundFormatWriter> QMAVFormat::writer() const {
    return _kind.format.canWrite ? std::make_unique<QMFFMpegWriter>(_kind) : nullptr;
}

std::optional<QVariantMap> QMAVFormat::metadataForFile(const QString &path) const {
    QMTaskController task;
    const Result<QVariantMap> metadata = QMFFMpegReader(_kind).readMetadata(path, task);
    return metadata ? std::optional(*metadata) : std::nullopt;
}

SoundEncoding QMAVFormat::encodingFor(const QVariantMap &metadata, const QMSoundQuality &quality) const {
    const QVariantMap settings = _kind.format.settingsFor(metadata, quality);
    const uint32_t code = _kind.codecs.empty() ? 0 : _kind.codecFor(settings);
    const bool isPlain = code == codec::Pcm || settings[MediaKind::LosslessWma].toBool();
    return {.isLossless = isPlain || code == codec::Alac,
            .rate = _kind.rateFor(settings, quality.rate()),
            .bits = std::min(settings[key::BitDepth].toInt(), isPlain ? 32 : 24),
            .bitRate = _kind.rateKey.isEmpty() ? settings[key::BitRate].toInt()
                                               : settings[_kind.rateKey].toInt() / 1000};
}

/// Returns whether sound and picture have different durations, because the picture is copied unchanged,
/// whatever was done with its sound.
static bool isOutOfStep(const QMSoundFormat::Tracks &tracks, const QVariantMap &metadata) {
    constexpr double MostSeconds = 0.04; // the duration of a frame of the picture
    return isFilmThere(metadata) && metadata.contains(MediaKind::SecondsInFilm) &&
           std::abs(secondsOf(tracks) - metadata[MediaKind::SecondsInFilm].toDouble()) > MostSeconds;
}

QStringList QMAVFormat::unfaithfulReasons(const Tracks &tracks, const QVariantMap &metadata) const {
    if (tracks.empty()) // the whole file is kept
        return {};
    QStringList reasons = QMCodecFormat::unfaithfulReasons(tracks, metadata);
    if (keepsFilm(metadata) && isOutOfStep(tracks, metadata))
        reasons += tr("The sound has another length than before, and may no longer fit the picture.");
    return reasons;
}

bool QMAVFormat::editSettings(QVariantMap &settings) const { return editMediaSettings(_kind, settings); }

Result<> QMAVFormat::copyWithMetadata(const QVariantMap &metadata, const QString &path, const QString &copy,
                                      QMProcessing &task) const {
    const auto tags = FileTags::of(_kind);
    const QVariantMap old =
        tags->holdMarkers() ? QVariantMap() : metadataForFile(path).value_or(QVariantMap());
    Result<> copied = tags->copy(path, copy, metadata, old, task);
    if (copied)
        platform::setFileType(copy, {_kind.format.types.front(), platform::fourChars("VLPR")});
    return copied;
}

/// Files with markers in their tags are copied by the editor itself, so they need no check.
Result<> QMAVFormat::checkCopy(const QString &path, const QString &copy, QMProcessing &task) const {
    return FileTags::of(_kind)->holdMarkers() ? Result<>() : comparePackets(path, copy, _kind, task);
}
