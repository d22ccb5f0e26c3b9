#include "app/formats/QMAIFFFormatController.h"

#include "app/formats/SampleDecoder.h"
#include "platform/system/UserDefaults.h"

#include <QComboBox>

namespace {

/// "formatID" is missing for samples that are not compressed, which lists show as 0. Which fields are enabled
/// follows from it: "uncompressed", and "canDither" where the samples have few bits.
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

QMAIFFFormatController::QMAIFFFormatController(const QString &settingsName) :
    QMSettingsDialog("AIFFSettings", settingsName, {}, std::make_unique<SampleSettings>()) {
    auto *formats = form()->findChild<QComboBox *>("formats");
    formats->addItem(tr("None"), 0);
    formats->addItem(tr("A-law"), qint64(SampleDecoder::ALaw));
    formats->addItem(tr("µ-law"), qint64(SampleDecoder::MuLaw));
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
