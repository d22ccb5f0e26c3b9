#pragma once

#include "app/preferences/QMBasicPrefsPanel.h"
#include "framework/dialogs/QMSettingsController.h"

/// The units in which times are shown and typed, with presets, and the tempo of new documents.
class QMUnitsPrefsPanel : public QMBasicPrefsPanel, public QMSettingsOwner {
public:
    QMUnitsPrefsPanel();
    void didUnselect() override { _presets->saveSettings(); }

    QString settingsName() const override { return "QMSoundTimeFormat"; }
    QVariantMap settings() const override;
    QVariantMap defaultSettings() const override;
    void doSetSettings(const QVariantMap &settings) override;

private:
    void showExample(const QString &format);

    QMSettingsController *const _presets;
};
