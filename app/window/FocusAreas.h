#pragma once

#include <QList>

class QMSoundWindowController;
class QMTrackView;
class QWidget;

/// The areas of a sound window for those who use the keyboard: what stands above the tracks, their names, the
/// controls of the current one, its sound, its effects if they are shown, and the lower edge.
class FocusAreas {
public:
    FocusAreas(const QMSoundWindowController &window, const QList<QWidget *> &above, QWidget *below) :
        _window(window), _above(above), _below(below) {}

    /// Gives the focus to the next area, or to the one before.
    void goRound(bool forwards) const;
    /// Moves the focus within its area, as the Tab key does. From name to name, that is the order of the
    /// tracks. No: the focus is in none.
    bool goOn(bool forwards) const;

private:
    enum Area { Above, Names, Controls, Sound, Effects, Below, None };

    Area areaOf(const QWidget *control) const;
    QWidget *entryOf(Area area) const;
    QWidget *nameBeside(const QWidget *name, bool forwards) const;
    QMTrackView *currentTrack() const;

    const QMSoundWindowController &_window;
    const QList<QWidget *> _above;
    QWidget *const _below;
};
