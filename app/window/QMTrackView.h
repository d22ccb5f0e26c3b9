#pragma once

#include "platform/events/Notifications.h"

#include <QWidget>

class QLineEdit;
class QMDocumentSoundView;
class QMSoundDocument;
class QMTrack;
class TrackBar;

/// A track in a sound window: a bar with its controls, and the waveform below. Collapsed, it is only the bar.
class QMTrackView : public QWidget {
public:
    QMTrackView(const std::shared_ptr<QMTrack> &track, QMSoundDocument &document, QWidget *parent = nullptr);

    const std::shared_ptr<QMTrack> &track() const { return _track; }
    QMDocumentSoundView *soundView() const { return _soundView; }
    QLineEdit *textView() const; ///< the name

private:
    void leastHeightChanged(const platform::Notice &) { fold(); }
    void fold();

    const std::shared_ptr<QMTrack> _track;
    TrackBar *const _bar;
    QMDocumentSoundView *const _soundView;
};
