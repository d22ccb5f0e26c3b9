#include "plugins/mp3/QMMp3Format.h"

#include "framework/formats/CodecBundle.h"
#include "framework/formats/OtherTags.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/formats/QMid3Converter.h"
#include "framework/services/QMProcessing.h"
#include "plugins/mp3/Mp3Settings.h"
#include "plugins/mp3/Mp3Tags.h"
#include "plugins/mp3/QMMp3Reader.h"
#include "plugins/mp3/QMMp3StreamDecoder.h"
#include "plugins/mp3/QMMp3Writer.h"
#include "plugins/shared/MpegFrames.h"

using platform::fourChars;
using platform::Result;

void loadPlug() {
    QMSoundFormatManager::sharedInstance().addFormat(std::make_shared<QMMp3Format>());
    QMStreamDecoderManager::sharedInstance().registerDecoder(
        {QMMp3StreamDecoder::canDecodeStream, [] { return std::make_unique<QMMp3StreamDecoder>(); }});
}

QMMp3Format::QMMp3Format() :
    QMCodecFormat({.name = "Mp3 (LAME)",
                   .localName = tr("MP3"),
                   .extensions = {"mp3", "mp2", "mus2"},
                   .types = {fourChars("Mp3 "), fourChars("MP3 "), fourChars("Mp2 "), fourChars("MP2 "),
                             fourChars("MPG3"), fourChars("MPEG")},
                   .keepsMarkers = true,
                   .keepsArtwork = true,
                   .canEditMetadata = true,
                   .lowestRate = Mp3Rates.front(),
                   .highestRate = Mp3Rates.back(),
                   .settingsForm = "Mp3Settings",
                   .otherTags = {QMid3Converter::UnknownTags, LinkOfChapter},
                   .keptExtensions = {"mpga"}}) {}

std::unique_ptr<QMSoundFormatReader> QMMp3Format::reader() const { return std::make_unique<QMMp3Reader>(); }

std::unique_ptr<QMSoundFormatWriter> QMMp3Format::writer() const { return std::make_unique<QMMp3Writer>(); }

bool QMMp3Format::recognises(QByteArrayView beginning) const { return MpegFrame::beginsMp3(beginning, 2); }

QStringList QMMp3Format::encodingKeys() const { return mp3EncodingKeys(); }

bool QMMp3Format::settingsForMetadata(QVariantMap &metadata, const QMSoundQuality &) const {
    return editMp3Settings(metadata);
}

std::optional<QVariantMap> QMMp3Format::metadataForFile(const QString &path) const {
    const QVariantMap metadata = readMp3Tags(path);
    return metadata.isEmpty() ? std::nullopt : std::optional(metadata);
}

Result<> QMMp3Format::copyWithMetadata(const QVariantMap &metadata, const QString &path, const QString &copy,
                                       QMProcessing &task) const {
    return copyWithTags(path, copy, metadata, [&](double fraction) { return task.progressTask(fraction); });
}
