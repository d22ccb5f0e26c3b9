#pragma once

#include "app/preferences/QMBasicPrefsPanel.h"
#include "framework/dialogs/QMSettingsController.h"

/// The colours of waveforms, for light and dark desktops. Colour schemes are presets. Open sounds show each
/// change at once.
class QMColorPrefsPanel : public QMBasicPrefsPanel, public QMSettingsOwner {
public:
    QMColorPrefsPanel();
    void didUnselect() override { _schemes->saveSettings(); }

    QString settingsName() const override { return "QMColorSchemeSettings3"; }
    QVariantMap settings() const override;
    QVariantMap defaultSettings() const override { return settings(); }
    void doSetSettings(const QVariantMap &settings) override;

private:
    void showGround();

    QMSettingsController *const _schemes;
};
