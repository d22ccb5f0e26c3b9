#include "plugins/ffmpeg/QMAVFormat.h"

#include "framework/formats/CodecBundle.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/model/QMDataFragment.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMTaskController.h"
#include "platform/base/Errors.h"
#include "platform/system/FileTypes.h"
#include "plugins/ffmpeg/MediaSettings.h"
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
    return {.isLossless = code == codec::Alac || code == codec::Pcm || settings["QMWMALossless"].toBool(),
            .rate = _kind.rateFor(settings, quality.rate()),
            .bits = settings["QMBitdepth"].toInt(),
            .bitRate = _kind.rateKey.isEmpty() ? settings["QMBitrate"].toInt()
                                               : settings[_kind.rateKey].toInt() / 1000};
}

QStringList QMAVFormat::unfaithfulReasons(const Tracks &tracks, const QVariantMap &metadata) const {
    QStringList reasons = QMCodecFormat::unfaithfulReasons(tracks, metadata);
    if (!tracks.empty() && metadata[MoreThanStereo].toBool())
        reasons += tr("All sounds and channels of the original will become one sound in stereo.");
    return reasons;
}

bool QMAVFormat::editSettings(QVariantMap &settings) const { return editMediaSettings(_kind, settings); }

Result<> QMAVFormat::copyWithMetadata(const QVariantMap &metadata, const QString &path, const QString &copy,
                                      QMProcessing &task) const {
    const auto tags = FileTags::of(_kind);
    const QVariantMap old =
        tags->holdMarkers() ? QVariantMap() : metadataForFile(path).value_or(QVariantMap());
    const bool keepsChapters = tags->holdMarkers() || markersIn(metadata) == markersIn(old);
    Result<> copied = keepsChapters ? tags->copy(path, copy, metadata, task)
                                    : copyWithChapters(metadata, old[FileTags::Kept], path, copy, task);
    if (copied)
        platform::setFileType(copy, {_kind.format.types.front(), platform::fourChars("VLPR")});
    return copied;
}

/// ffmpeg writes a file with the same sound and other chapters, which then gets the tags.
Result<> QMAVFormat::copyWithChapters(const QVariantMap &metadata, const QVariant &kept, const QString &path,
                                      const QString &copy, QMProcessing &task) const try {
    const Result<Media> media = Media::read(path, task);
    if (!media)
        return media.error();
    const double rate = std::max(metadata["QMOriginalSampleRate"].toDouble(), 1.0);
    const auto chapters = chaptersFor(metadata, rate, std::llround(media->seconds * rate));
    QStringList arguments = openingOnly(path);
    if (chapters)
        arguments += openingChapters(chapters->GetFileRec().GetFullName());
    for (const Media::Stream &stream : media->streams)
        if (!stream.isCover && stream.kind != "data")
            arguments += {"-map", QString("0:%1").arg(stream.index)};
    arguments += QStringList{"-map_chapters", chapters ? "1" : "-1", "-c", "copy"} + media->factArguments() +
                 muxerArguments(_kind, rate) + QStringList(QFileInfo(copy).absoluteFilePath());
    if (Result<> remade = runFFMpeg(arguments, task); !remade)
        return remade;
    QVariantMap tags = metadata;
    tags[FileTags::Kept] = kept;
    return FileTags::of(_kind)->add(copy, tags, {});
} catch (const QMStorageError &error) {
    return platform::errorWithText(error.what());
}
