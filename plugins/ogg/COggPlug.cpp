#include "framework/dialogs/QMFormatController.h"
#include "framework/formats/CodecBundle.h"
#include "framework/formats/QMGenericFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "platform/base/FourChars.h"
#include "plugins/ogg/COggDecoder.h"
#include "plugins/ogg/COggEncoder.h"
#include "plugins/shared/OggComments.h"
#include "plugins/shared/VorbisComments.h"

namespace {

/// A bit rate is only asked for where the quality doesn't decide it.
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

/// Ogg Vorbis files.
class COggPlug : public CFilePlug {
public:
    std::vector<CFormatDescriptor> GetFormats() const override {
        return {{.name = "Ogg Vorbis",
                 .localName = "Ogg Vorbis",
                 .extensions = {"ogg", "oggs"},
                 .types = {platform::fourChars("OggS")},
                 .canEditMetadata = true,
                 .settings = {{"QMOggencodingtype", COggEncoder::Quality},
                              {"QMOggquality", 8},
                              {"QMBitrate", 128}},
                 .settingsForm = "OggSettings",
                 .settingsKey = "QMOggSettings"}};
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

/// A new title doesn't cost quality.
class OggFormat : public QMGenericFormat {
public:
    using QMGenericFormat::QMGenericFormat;

protected:
    platform::Result<> copyWithMetadata(const QVariantMap &metadata, const QString &path, const QString &copy,
                                        QMProcessing &task) const override {
        return copyWithComments(
            path, copy, {fileTypes().front(), platform::fourChars("VLPR")},
            [&](const OggComments &) { return vorbisComments(metadata); }, task);
    }
};

} // namespace

void loadPlug() {
    const auto plug = std::make_shared<COggPlug>();
    QMSoundFormatManager::sharedInstance().addFormat(
        std::make_shared<OggFormat>(plug, plug->GetFormats().front()));
}
