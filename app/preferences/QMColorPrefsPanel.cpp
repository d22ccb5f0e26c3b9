#include "app/preferences/QMColorPrefsPanel.h"

#include "framework/base/SettingsColor.h"
#include "framework/controls/ColorButton.h"
#include "platform/desktop/Appearance.h"
#include "platform/desktop/Settings.h"
#include "platform/system/UserDefaults.h"

#include <QPushButton>

using platform::UserDefaults;

static constexpr const char *DarkKey = "QMEditDark";
static constexpr const char *GroundKey = "QMBackgroundColor";
static constexpr const char *colorKeys[] = {
    GroundKey,          "QMWaveformColor", "QMShadeColor",         "QMInsertionColor",
    "QMSelectionColor", "QMPlaybackColor", "QMSelectedTrackColor", "QMVolumesColor"};

static QString darkKey(const QString &key) { return key + "-Dark"; }

/// Returns a colour for light or dark desktops. If there is no special one for dark desktops, both have the
/// same.
static QVariant colorFor(const QString &key, bool dark) {
    const QVariant own = dark ? UserDefaults::standard().value(darkKey(key)) : QVariant();
    return own.isValid() ? own : UserDefaults::standard().value(key);
}

namespace {

/// The colours of the appearance that is being edited. Their keys are always those of the light appearance.
class EditedColors : public platform::Settings {
public:
    EditedColors() {
        UserDefaults::standard().setValue(DarkKey, platform::Appearance::shared().isDark());
        UserDefaults::standard().observe(this, DarkKey, &EditedColors::follow);
        for (const QString key : colorKeys) {
            UserDefaults::standard().observe(this, key, &EditedColors::follow);
            UserDefaults::standard().observe(this, darkKey(key), &EditedColors::follow);
        }
    }
    QVariant value(const QString &key) const override { return colorFor(key, key != DarkKey && isDark()); }
    void setValue(const QString &key, const QVariant &value) override {
        UserDefaults::standard().setValue(key != DarkKey && isDark() ? darkKey(key) : key, value);
    }

private:
    static bool isDark() { return UserDefaults::standard().boolean(DarkKey); }
    void follow(const platform::Notice &) { Q_EMIT changed({}); }
};

} // namespace

QMColorPrefsPanel::QMColorPrefsPanel() :
    QMBasicPrefsPanel("ColorPrefPane", new EditedColors),
    _schemes(new QMSettingsController(this, findChild<QPushButton *>("presets"))) {
    _schemes->readSettings();
    connect(&controls(), &platform::Settings::changed, _schemes, &QMSettingsController::followSettings);
    connect(&controls(), &platform::Settings::changed, this, &QMColorPrefsPanel::showGround);
    showGround();
}

void QMColorPrefsPanel::showGround() {
    for (auto *button : findChildren<ColorButton *>())
        button->setGround(colorFromMap(controls().value(GroundKey)));
}

QVariantMap QMColorPrefsPanel::settings() const {
    QVariantMap scheme;
    for (const QString key : colorKeys) {
        scheme[key] = colorFor(key, false);
        scheme[darkKey(key)] = colorFor(key, true);
    }
    return scheme;
}

void QMColorPrefsPanel::doSetSettings(const QVariantMap &settings) {
    for (auto setting = settings.begin(); setting != settings.end(); ++setting)
        UserDefaults::standard().setValue(setting.key(), *setting);
}
