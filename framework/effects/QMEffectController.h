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

/// The dialog of an effect: settings, and a preview that follows them. An effect adds its form, its defaults,
/// and a source of its own for the preview, which is best a QMLiveEffect:
///
///     class QMEchoController : public QMEffectController {
///     public:
///         QMEchoController() : QMEffectController("EchoWindow", "QMEchoSettings2", defaults) {}
///
///     protected:
///         std::shared_ptr<QMEffectSource> preview() override { return _effect; }
///         void updateSettings() override { _effect->setSettings(QMEcho(settings())); }
///
///     private:
///         const std::shared_ptr<QMEchoEffect> _effect = std::make_shared<QMEchoEffect>(QMEcho(defaults));
///     };
class QMEffectController : public QMSettingsDialog {
    Q_OBJECT
public:
    QMEffectController(const QString &form, const QString &settingsName, const QVariantMap &defaultSettings,
                       std::unique_ptr<platform::DictionarySettings> settings =
                           std::make_unique<platform::DictionarySettings>());
    ~QMEffectController() override;

    /// Sets the track that the effect works on, before the dialog appears. Without one, as in a batch, there
    /// is no preview.
    virtual void setTrack(const std::shared_ptr<QMTrack> &track);
    std::shared_ptr<QMTrack> track() const { return _track; }
    /// Makes the button "Preview" start this player.
    void setPlayer(const std::shared_ptr<QMPlayer> &player);

    /// Starts the preview or stops it. The document's own playback stops.
    void play();

    void ok() override; ///< asks first if the preview bypasses the effect
    void done(int answer) override;

protected:
    /// Returns the effect or generator that the preview plays, or null if the dialog has no preview. Called
    /// when the dialog gets its track. The base gives an effect the sound that it would change.
    virtual std::shared_ptr<QMEffectSource> preview() { return nullptr; }
    /// Returns the player of the preview, or null if there is none.
    const std::shared_ptr<QMPlayer> &player() const { return _player; }
    /// Returns the track's frames a second, or 44100 without a track.
    double rate() const;

    QStringList stripItems() const override;
    platform::Strip::Item makeStripItem(const QString &identifier) override;

private:
    void addPreview();
    std::shared_ptr<QMPlayer> playerOf(const std::shared_ptr<QMEffectSource> &preview) const;
    void showPlayer(const platform::Notice & = {});
    void apply();

    std::shared_ptr<QMTrack> _track;
    std::shared_ptr<QMPlayer> _player;
    const std::shared_ptr<QMPlayer> _concurrentPlayer; ///< that of the document
    QPushButton *_playButton = nullptr;
    QCheckBox *_bypass = nullptr;
    QPointer<QPushButton> _stripPreview;
};
