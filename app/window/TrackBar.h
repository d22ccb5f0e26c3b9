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

/// What controls show and change of a track: its metadata.
class TrackSettings : public platform::Settings {
public:
    TrackSettings(const std::shared_ptr<QMTrack> &track, QObject *parent);

    QVariant value(const QString &key) const override;
    void setValue(const QString &key, const QVariant &value) override;

private:
    void follow(const platform::Notice &notice);

    const std::shared_ptr<QMTrack> _track;
};

/// The controls of a track, above its waveform: fold, name, effects, volume, mute, and where it is heard.
/// Dragged, it takes the track to another place, into another window, or with Ctrl a copy.
class TrackBar : public QFrame {
public:
    static constexpr int Height = 28;

    TrackBar(const std::shared_ptr<QMTrack> &track, QMSoundDocument &document, QWidget *parent = nullptr);

    const TrackSettings &settings() const { return *_settings; }
    QLineEdit *nameField() const { return _name; }
    QToolButton *effectsButton() const { return _effects; } ///< pressed while the panel with them is open
    void setActive(bool active);                            ///< the user works in the track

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
    std::optional<QPoint> _pressed; ///< here, not in a control that doesn't care where the mouse goes then
    bool _active = false;
};
