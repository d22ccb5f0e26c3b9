#pragma once

#include "framework/dialogs/QMGenericModalController.h"
#include "framework/dialogs/QMSettingsController.h"
#include "platform/desktop/Settings.h"

#include <memory>

/// A dialog with settings: a form whose controls name them, with presets and a memory of the last ones. All
/// that it needs is its form, a name for the presets and defaults:
///
///     new QMSettingsDialog("ShiftTrack", "QMShiftTrack", {{"amount", 0}, {"direction", 0}})
///
/// A document shows it with QMSoundDocument::ask.
class QMSettingsDialog : public QMGenericModalController, public QMSettingsOwner {
    Q_OBJECT
public:
    /// Without a settings name there are no presets. Settings of a class of their own can hold values that
    /// follow from others.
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
    /// Called when the dialog appears, and after each change of the settings, but not for its own changes.
    virtual void updateSettings() {}

    /// Shows them again the next time, whether it ends with OK or not.
    void rememberSettings() const;

    /// To be called after changes of settings that aren't the form's.
    void settingsChanged();
    /// To be called when what the dialog sets has filled in what the settings left out.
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
