#include "app/formats/QMAIFFFormatController.h"

#include "app/formats/SampleDecoder.h"
#include "platform/system/UserDefaults.h"

#include <QComboBox>

namespace {

/// The dialog's settings. Lists show 0 for linear PCM, for which "formatID" is missing. Two additional
/// settings enable fields: "uncompressed", and "canDither" for samples with few bits.
class SampleSettings : public platform::DictionarySettings {
public:
    QVariant value(const QString &key) const override {
        if (key == "uncompressed")
            return !value("formatID").toBool();
        if (key == "canDither")
            return value("uncompressed").toBool() && value("bitdepth").toInt() < 24;
        const QVariant value = DictionarySettings::value(key);
        return key == "formatID" && !value.isValid() ? 0 : value;
    }
    void setValue(const QString &key, const QVariant &value) override {
        DictionarySettings::setValue(key, key == "formatID" && !value.toBool() ? QVariant() : value);
        for (const char *other : {"uncompressed", "canDither"})
            Q_EMIT changed(other);
    }
};

} // namespace

static QString nameOf(uint32_t codec) {
    return codec == SampleDecoder::ALaw    ? QMAIFFFormatController::tr("A-law")
           : codec == SampleDecoder::MuLaw ? QMAIFFFormatController::tr("µ-law")
                                           : QMAIFFFormatController::tr("IMA 4:1");
}

QMAIFFFormatController::QMAIFFFormatController(const QString &settingsName,
                                               const std::vector<uint32_t> &codecs) :
    QMSettingsDialog("AIFFSettings", settingsName, {}, std::make_unique<SampleSettings>()) {
    auto *formats = form()->findChild<QComboBox *>("formats");
    formats->addItem(tr("None"), 0);
    for (const uint32_t codec : codecs)
        formats->addItem(nameOf(codec), qint64(codec));
    auto *depths = form()->findChild<QComboBox *>("depths");
    for (const int bits : {8, 16, 24})
        depths->addItem(tr("%1 bit").arg(bits), bits);
    depths->addItem(tr("32 bit, floating point"), 32);
}

void QMAIFFFormatController::done(int answer) {
    if (answer == OK)
        platform::UserDefaults::standard().setValue("QMNoDither", !settings()["dither"].toBool());
    QMSettingsDialog::done(answer);
}
