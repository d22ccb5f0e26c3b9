#include "framework/dialogs/QMFormatController.h"
#include "framework/formats/CodecBundle.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/OtherTags.h"
#include "framework/formats/QMGenericFormat.h"
#include "framework/services/QMProcessing.h"
#include "platform/base/FourChars.h"
#include "plugins/ogg/COggDecoder.h"
#include "plugins/ogg/COggEncoder.h"
#include "plugins/ogg/QMOggStreamDecoder.h"
#include "plugins/shared/OggComments.h"

namespace {

/// Settings that hide the bit rate if the quality determines it.
class Settings : public QMFormatSettings {
public:
    QVariant value(const QString &key) const override {
        if (key == "showbitrate")
            return value("oggencodingtype").toInt() != COggEncoder::Quality;
        return QMFormatSettings::value(key);
    }
    void setValue(const QString &key, const QVariant &value) override {
        QMFormatSettings::setValue(key, value);
        if (key == "oggencodingtype")
            Q_EMIT changed("showbitrate");
    }
};

/// The codec for Ogg Vorbis files.
class COggPlug : public CFilePlug {
public:
    std::vector<CFormatDescriptor> GetFormats() const override {
        return {
            {.name = "Ogg Vorbis",
             .localName = "Ogg Vorbis",
             .extensions = {"ogg", "oga", "oggs"},
             .types = {platform::fourChars("OggS")},
             .keepsMarkers = true,
             .keepsArtwork = true,
             .canEditMetadata = true,
             .maximalChannels = 8,
             .settings = {{key::OggType, COggEncoder::Quality}, {key::OggQuality, 8}, {key::BitRate, 128}},
             .settingsForm = "OggSettings",
             .settingsKey = "QMOggSettings",
             .otherTags = {OwnTexts, TotalTexts, ChapterNotes}}};
    }
    bool EditPersonalData(QVariantMap &settings, const CFormatDescriptor &format) const override {
        return QMFormatController(format.settingsForm, std::make_unique<Settings>())
            .runModalForPrefs(settings);
    }
    std::unique_ptr<CSoundDecoder> CreateSoundDecoder(CFile &file) const override {
        return std::make_unique<COggDecoder>(file);
    }
    std::unique_ptr<CSoundEncoder> CreateSoundEncoder(CFile &file, const CFormatDescriptor &) const override {
        return std::make_unique<COggEncoder>(file);
    }
};

/// Supports changing tags without encoding the sound again.
class OggFormat : public QMGenericFormat {
public:
    using QMGenericFormat::QMGenericFormat;

    bool recognises(QByteArrayView beginning) const override { return isOggOf(beginning, "\1vorbis"); }

protected:
    platform::Result<> copyWithMetadata(const QVariantMap &metadata, const QString &path, const QString &copy,
                                        QMProcessing &task) const override {
        return copyWithComments(
            path, copy, {fileTypes().front(), platform::fourChars("VLPR")},
            [&](const OggSound &sound) {
                return changedVorbisComments(sound.comments, metadata, sound.rate);
            },
            [&](double fraction) { return task.progressTask(fraction); });
    }
};

} // namespace

void loadPlug() {
    QMGenericFormat::addFormats<OggFormat>(std::make_shared<COggPlug>());
    QMStreamDecoderManager::sharedInstance().registerDecoder(
        {QMOggStreamDecoder::canDecodeStream, [] { return std::make_unique<QMOggStreamDecoder>(); }});
}
