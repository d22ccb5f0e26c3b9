#pragma once

#include "framework/dialogs/QMSettingsDialog.h"
#include "platform/events/Notifications.h"

#include <QPointer>
#include <memory>

class QCheckBox;
class QMEffectSource;
class QMPlayer;
class QMTrack;
class QPushButton;

/// The dialog of an effect: settings, and a preview where there is something to play. All that an effect adds
/// to its form is its name, its defaults and what to do with new settings:
///
///     QMEchoController() : QMEffectController("EchoWindow", "QMEchoSettings2", defaults()) {}
///     void updateSettings() override { _effect->setSettings(settings()); }
class QMEffectController : public QMSettingsDialog {
    Q_OBJECT
public:
    QMEffectController(const QString &form, const QString &settingsName, const QVariantMap &defaultSettings,
                       std::unique_ptr<platform::DictionarySettings> settings =
                           std::make_unique<platform::DictionarySettings>());
    ~QMEffectController() override;

    /// What the effect works on. A dialog with a preview makes its player here; without a track it has none.
    virtual void setTrack(const std::shared_ptr<QMTrack> &track);
    std::shared_ptr<QMTrack> track() const { return _track; }
    void setPlayer(const std::shared_ptr<QMPlayer> &player);
    /// A preview of this source; of an effect, on what it would change of the track.
    void setPlayerWithSource(const std::shared_ptr<QMEffectSource> &source);

    /// Starts the preview or stops it. The document's own playback stops.
    void play();

    void ok() override; ///< asks first when the preview leaves the effect out
    void done(int answer) override;

protected:
    const std::shared_ptr<QMPlayer> &player() const { return _player; } ///< the preview; null: there is none

    QStringList stripItems() const override;
    platform::Strip::Item makeStripItem(const QString &identifier) override;

private:
    void addPreview();
    void showPlayer(const platform::Notice & = {});
    void apply();

    std::shared_ptr<QMTrack> _track;
    std::shared_ptr<QMPlayer> _player;
    const std::shared_ptr<QMPlayer> _concurrentPlayer; ///< the document's
    QPushButton *_preview = nullptr;
    QCheckBox *_bypass = nullptr;
    QPointer<QPushButton> _stripPreview;
};
