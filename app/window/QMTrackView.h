#pragma once

#include "platform/events/Notifications.h"

#include <QWidget>

class QLineEdit;
class QMDocumentSoundView;
class QMSoundDocument;
class QMTrack;
class TrackBar;

/// A track in a sound window: a bar with its controls, and the waveform below. A panel with its effects may
/// cover the right end of the waveform. A collapsed track shows only the bar.
class QMTrackView : public QWidget {
    Q_OBJECT
public:
    QMTrackView(const std::shared_ptr<QMTrack> &track, QMSoundDocument &document, QWidget *parent = nullptr);

    const std::shared_ptr<QMTrack> &track() const { return _track; }
    QMDocumentSoundView *soundView() const { return _soundView; }
    QLineEdit *textView() const; ///< the name
    /// Returns the width of the waveform's part that the panel covers, in points.
    int covered() const;
    /// The panel with the effects, which passes the focus on; null until it is opened for the first time.
    QWidget *panel() const { return _panel; }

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
    QWidget *_panel = nullptr; ///< null until it is opened for the first time
};
