#include "plugins/ffmpeg/MediaSettings.h"

#include "framework/dialogs/QMSettingsDialog.h"
#include "framework/formats/MetadataKeys.h"

#include <QComboBox>
#include <QCoreApplication>
#include <QFormLayout>
#include <algorithm>

namespace {

struct SettingTexts {
    Q_DECLARE_TR_FUNCTIONS(MediaSettings)
};

/// Settings that enable fields depending on the codec.
class CodecSettings : public platform::DictionarySettings {
public:
    QVariant value(const QString &key) const override {
        const uint32_t code = DictionarySettings::value("formatID").toUInt();
        if (key == "showbitrate")
            return code == codec::Aac;
        if (key == "showbitdepth")
            return code == codec::Pcm || code == codec::Alac;
        return DictionarySettings::value(key);
    }
    void setValue(const QString &key, const QVariant &value) override {
        DictionarySettings::setValue(key, value);
        for (const char *other : {"showbitrate", "showbitdepth"})
            Q_EMIT changed(other);
    }
};

int nearestRate(const QVariant &wanted, const QComboBox &rates) {
    int nearest = 0;
    for (int i = 0; i < rates.count(); i++)
        if (const int rate = rates.itemData(i).toInt();
            std::abs(rate - wanted.toInt()) < std::abs(nearest - wanted.toInt()))
            nearest = rate;
    return nearest;
}

bool editCodec(const MediaKind &kind, QVariantMap &settings) {
    QMSettingsDialog dialog("AudioFileSettings", {}, {}, std::make_unique<CodecSettings>());
    dialog.setWindowTitle(kind.format.localName);
    auto *formats = dialog.findChild<QComboBox *>("formats"),
         *bitRates = dialog.findChild<QComboBox *>("bitRates"),
         *depths = dialog.findChild<QComboBox *>("depths");
    for (const uint32_t code : kind.codecs)
        formats->addItem(nameOfCodec(code), qint64(code));
    for (const int rate : {32, 48, 64, 80, 96, 112, 128, 160, 192, 224, 256, 320})
        bitRates->addItem(SettingTexts::tr("%1 kbit/s").arg(rate), rate * 1000);
    const bool hasPcm = std::ranges::find(kind.codecs, codec::Pcm) != kind.codecs.end();
    for (const int bits : {8, 16, 24, 32})
        if (hasPcm || bits == 16 || bits == 24)
            depths->addItem(bits == 32 ? SettingTexts::tr("32 bit, floating point")
                                       : SettingTexts::tr("%1 bit").arg(bits),
                            bits);
    auto *form = dialog.findChild<QFormLayout *>("layout");
    form->setRowVisible(depths, hasPcm || std::ranges::find(kind.codecs, codec::Alac) != kind.codecs.end());

    dialog.doSetSettings({{"formatID", qint64(kind.codecFor(settings))},
                          {"bitrate", nearestRate(settings[kind.rateKey], *bitRates)},
                          {"bitdepth", settings[key::BitDepth]}});
    if (!dialog.runModal())
        return false;
    const QVariantMap chosen = dialog.settings();
    settings[kind.codecKey] = chosen["formatID"];
    settings[kind.rateKey] = chosen["bitrate"];
    settings[key::BitDepth] = chosen["bitdepth"];
    return true;
}

bool editWma(const MediaKind &kind, QVariantMap &settings) {
    QMSettingsDialog dialog("WMASettings", "QMWMADefaultSettings", {});
    dialog.setWindowTitle(kind.format.localName);
    dialog.doSetSettings({{"codec", settings[MediaKind::WmaVersion]}, {"bitrate", settings[key::BitRate]}});
    if (!dialog.runModal())
        return false;
    settings = {{MediaKind::WmaVersion, dialog.settings()["codec"]},
                {key::BitRate, dialog.settings()["bitrate"]},
                {MediaKind::LosslessWma, false}};
    return true;
}

} // namespace

QString nameOfCodec(uint32_t code) {
    switch (code) {
    case codec::Aac:
        return SettingTexts::tr("AAC");
    case codec::Alac:
        return SettingTexts::tr("Apple Lossless");
    case codec::Ima:
        return SettingTexts::tr("IMA 4:1");
    case codec::ULaw:
        return SettingTexts::tr("µ-law");
    case codec::ALaw:
        return SettingTexts::tr("A-law");
    }
    return SettingTexts::tr("Uncompressed");
}

bool editMediaSettings(const MediaKind &kind, QVariantMap &settings) {
    return kind.codecs.empty() ? editWma(kind, settings) : editCodec(kind, settings);
}
