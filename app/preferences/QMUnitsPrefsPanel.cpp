#include "app/preferences/QMUnitsPrefsPanel.h"

#include "framework/controls/QMSoundUnitManager.h"
#include "framework/controls/QMTapController.h"
#include "platform/desktop/Settings.h"

#include <QLabel>
#include <QLineEdit>
#include <QPushButton>

static constexpr const char *FormatKey = "QMDisplayFormat";
static constexpr const char *UnitKey = "QMDisplayUnit";
static constexpr const char *TempoKey = "QMDefaultRythm";

QMUnitsPrefsPanel::QMUnitsPrefsPanel() :
    QMBasicPrefsPanel("UnitsPrefPane"),
    _presets(new QMSettingsController(this, findChild<QPushButton *>("presets"))) {
    _presets->readSettings();
    connect(&controls(), &platform::Settings::changed, _presets, &QMSettingsController::followSettings);
    tapOn(findChild<QPushButton *>("tap"), [this](double tempo) { controls().setValue(TempoKey, tempo); });

    auto *format = findChild<QLineEdit *>("format");
    connect(format, &QLineEdit::textEdited, this, &QMUnitsPrefsPanel::showExample);
    const auto show = [this, format] { showExample(format->text()); };
    connect(&controls(), &platform::Settings::changed, this, show);
    show();
}

void QMUnitsPrefsPanel::showExample(const QString &format) {
    constexpr int Rate = 44100;
    const auto frames = int64_t(123.456 * Rate);
    findChild<QLabel *>("example")->setText(QMSoundUnitManager::stringForLength(frames, Rate, 0, format));
}

QVariantMap QMUnitsPrefsPanel::settings() const {
    return {{"format", controls().value(FormatKey)}, {"unit", controls().value(UnitKey)}};
}

QVariantMap QMUnitsPrefsPanel::defaultSettings() const {
    return {{"format", "|60:2|'|1:2|''|1/1000:3|"}, {"unit", 1}};
}

void QMUnitsPrefsPanel::doSetSettings(const QVariantMap &settings) {
    controls().setValue(FormatKey, settings["format"]);
    controls().setValue(UnitKey, settings["unit"]);
    Q_EMIT controls().changed({}); // restores fields whose value was refused
}
