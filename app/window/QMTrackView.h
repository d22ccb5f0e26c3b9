#pragma once

#include "platform/events/Notifications.h"

#include <QWidget>

class QLineEdit;
class QMDocumentSoundView;
class QMSoundDocument;
class QMTrack;
class TrackBar;

/// A track in a sound window: a bar with its controls, and the waveform below, of which a panel with its
/// effects may cover the right end. Collapsed, it is only the bar.
class QMTrackView : public QWidget {
    Q_OBJECT
public:
    QMTrackView(const std::shared_ptr<QMTrack> &track, QMSoundDocument &document, QWidget *parent = nullptr);

    const std::shared_ptr<QMTrack> &track() const { return _track; }
    QMDocumentSoundView *soundView() const { return _soundView; }
    QLineEdit *textView() const; ///< the name
    /// What the panel covers of the waveform, in points.
    int covered() const;
    const QWidget *panel() const { return _panel; } ///< with the effects; null: it wasn't opened yet

Q_SIGNALS:
    void coveredChanged();

protected:
    void resizeEvent(QResizeEvent *) override { placePanel(); }
    bool eventFilter(QObject *panel, QEvent *event) override;

private:
    void leastHeightChanged(const platform::Notice &) { fold(); }
    void announce();
    void fold();
    void showPanel(bool shown);
    void makePanel();
    void placePanel();

    QMSoundDocument &_document;
    const std::shared_ptr<QMTrack> _track;
    TrackBar *const _bar;
    QMDocumentSoundView *const _soundView;
    QWidget *_panel = nullptr; ///< null: it was never opened
};
