#pragma once

#include "platform/desktop/Settings.h"
#include "platform/events/Notifications.h"

#include <QFrame>
#include <optional>

class QComboBox;
class QLineEdit;
class QMSoundDocument;
class QMTrack;
class QToolButton;

/// Gives controls access to the settings of a track, which are in its metadata.
class TrackSettings : public platform::Settings {
public:
    TrackSettings(const std::shared_ptr<QMTrack> &track, QObject *parent);

    QVariant value(const QString &key) const override;
    void setValue(const QString &key, const QVariant &value) override;

private:
    void follow(const platform::Notice &notice);

    const std::shared_ptr<QMTrack> _track;
};

/// The controls of a track, above its waveform: fold, name, effects, volume, mute, and location. Dragging the
/// bar moves the track to another place or copies it to another window; with Ctrl it is always copied.
class TrackBar : public QFrame {
public:
    static constexpr int Height = 28;

    TrackBar(const std::shared_ptr<QMTrack> &track, QMSoundDocument &document, QWidget *parent = nullptr);

    const TrackSettings &settings() const { return *_settings; }
    QLineEdit *nameField() const { return _name; }
    /// Checked while the panel with the effects is open.
    QToolButton *effectsButton() const { return _effects; }
    void setActive(bool active); ///< marks the track in which the user works

protected:
    void changeEvent(QEvent *event) override;
    void paintEvent(QPaintEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;
    void mouseMoveEvent(QMouseEvent *event) override;
    void mouseReleaseEvent(QMouseEvent *) override { _pressed.reset(); }
    bool eventFilter(QObject *control, QEvent *event) override;

private:
    void showTyping(bool types);
    bool filterName(QEvent *event);
    void soundChanged(const platform::Notice &) { listLocations(); }
    void effectsChanged(const platform::Notice &) { countEffects(); }
    void listLocations();
    void showNumber();
    void countEffects();

    const std::shared_ptr<QMTrack> _track;
    QMSoundDocument &_document;
    TrackSettings *const _settings;
    QLineEdit *_name;
    QToolButton *_effects;
    QComboBox *_location;
    /// Where the mouse was pressed on the bar itself. Without this, moves that controls ignore would start a
    /// drag.
    std::optional<QPoint> _pressed;
    bool _active = false;
};
