#pragma once

#include "framework/dialogs/QMGenericModalController.h"
#include "framework/dialogs/QMSettingsController.h"
#include "platform/desktop/Settings.h"

#include <memory>

/// A dialog for settings: a form whose controls name their settings, with presets, and with the last settings
/// at the next time. It needs only a form, a name for the presets, and defaults:
///
///     new QMSettingsDialog("ShiftTrack", "QMShiftTrack", {{"amount", 0}, {"direction", 0}})
///
/// A document shows it with QMSoundDocument::ask.
class QMSettingsDialog : public QMGenericModalController, public QMSettingsOwner {
    Q_OBJECT
public:
    /// If settingsName is empty, there are no presets. Settings that depend on each other need a subclass of
    /// DictionarySettings.
    QMSettingsDialog(const QString &form, const QString &settingsName, const QVariantMap &defaultSettings,
                     std::unique_ptr<platform::DictionarySettings> settings =
                         std::make_unique<platform::DictionarySettings>());

    QString settingsName() const override { return _settingsName; }
    QVariantMap defaultSettings() const override { return _defaultSettings; }
    QVariantMap settings() const override { return _settings->values(); }
    void doSetSettings(const QVariantMap &settings) override;
    bool commitEditing() override { return validateDialog(); }

    void done(int answer) override;

protected:
    /// Called when the dialog appears, and after each change of the settings, except for changes that this
    /// function makes.
    virtual void updateSettings() {}

    /// Stores the settings for the next time, even if the dialog is cancelled.
    void rememberSettings() const;

    /// Call this after changing settings by other means than the form.
    void settingsChanged();
    /// Call this when missing settings have been added, so that they don't count as changes by the user.
    void settingsCompleted();

    void prepare() override;

private:
    void addPresets();
    void putBeforeFields(QPushButton &button);
    void callUpdate();

    const QString _settingsName;
    const QVariantMap _defaultSettings;
    const std::unique_ptr<platform::DictionarySettings> _settings;
    QMSettingsController *_presets = nullptr;
    bool _updating = false;
};
