#include "framework/effects/QMLevelController.h"

#include "framework/effects/QMLevelSettings.h"

#include <QDoubleSpinBox>
#include <QSignalBlocker>
#include <cmath>

QMLevelController::QMLevelController(const QString &form, const QString &settingsName,
                                     const QVariantMap &defaultSettings) :
    QMLevelController(form, settingsName, defaultSettings, new QMLevelSettings) {}

QMLevelController::QMLevelController(const QString &form, const QString &settingsName,
                                     const QVariantMap &defaultSettings, QMLevelSettings *settings) :
    QMEffectController(form, settingsName, defaultSettings,
                       std::unique_ptr<platform::DictionarySettings>(settings)) {
    auto *field = this->form()->findChild<QDoubleSpinBox *>("level");
    const double least = field->minimum(), most = field->maximum();
    connect(settings, &platform::Settings::changed, field, [=](const QString &key) {
        if (!key.isEmpty() && key != "unit")
            return;
        const QSignalBlocker onlyShown(field);
        if (settings->value("unit").toInt())
            field->setRange(0, 100 * std::pow(10, most / 20));
        else
            field->setRange(least, most);
        Q_EMIT settings->changed("floatValue"); // the new range may have changed the value
    });
}
