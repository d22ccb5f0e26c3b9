#pragma once

#include "framework/dialogs/QMGenericModalController.h"
#include "framework/dialogs/QMSettingsController.h"
#include "platform/desktop/Settings.h"
#include "platform/events/Notifications.h"

#include <QPointer>
#include <memory>

class QCheckBox;
class QMAudioSource;
class QMPlayer;
class QMTrack;
class QPushButton;

/// The dialog of an effect: a form whose controls name their settings, with presets, and a preview where
/// there is something to play. All that an effect adds to its form is its name, its defaults and what to do
/// with new settings:
///
///     QMEchoController() : QMEffectController("EchoWindow", "QMEchoSettings2", defaults()) {}
///     void updateSettings() override { _effect->setSettings(settings()); }
class QMEffectController : public QMGenericModalController, public QMSettingsOwner {
    Q_OBJECT
public:
    /// Without a settings name there are no presets. Settings of a class of their own can hold values that
    /// follow from others.
    QMEffectController(const QString &form, const QString &settingsName, const QVariantMap &defaultSettings,
                       std::unique_ptr<platform::DictionarySettings> settings =
                           std::make_unique<platform::DictionarySettings>());
    ~QMEffectController() override;

    QString settingsName() const override { return _settingsName; }
    QVariantMap defaultSettings() const override { return _defaultSettings; }
    QVariantMap settings() const override { return _settings->values(); }
    void doSetSettings(const QVariantMap &settings) override;
    bool commitEditing() override { return validateDialog(); }

    /// What the effect works on. A dialog with a preview makes its player here; without a track it has none.
    virtual void setTrack(const std::shared_ptr<QMTrack> &track);
    std::shared_ptr<QMTrack> track() const { return _track; }
    void setPlayer(const std::shared_ptr<QMPlayer> &player);
    /// A preview of this source; of an effect, on what it would change of the track.
    void setPlayerWithSource(const std::shared_ptr<QMAudioSource> &source);

    /// Starts the preview or stops it. The document's own playback stops.
    void play();

    void ok() override; ///< asks first when the preview leaves the effect out
    void done(int answer) override;

protected:
    /// Called when the dialog appears, and after each change of the settings, but not for its own changes.
    virtual void updateSettings() {}

    void prepare() override;
    QStringList stripItems() const override;
    platform::Strip::Item makeStripItem(const QString &identifier) override;

private:
    void addPresets();
    void addPreview();
    void showPlayer(const platform::Notice & = {});
    void callUpdate();
    void apply();

    const QString _settingsName;
    const QVariantMap _defaultSettings;
    const std::unique_ptr<platform::DictionarySettings> _settings;
    std::shared_ptr<QMTrack> _track;
    std::shared_ptr<QMPlayer> _player;
    const std::shared_ptr<QMPlayer> _concurrentPlayer; ///< the document's
    QMSettingsController *_presets = nullptr;
    QPushButton *_preview = nullptr;
    QCheckBox *_bypass = nullptr;
    QPointer<QPushButton> _stripPreview;
    bool _updating = false;
};
