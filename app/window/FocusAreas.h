#pragma once

#include <QList>

class QMSoundWindowController;
class QMTrackView;
class QWidget;

/// The areas between which the keyboard focus moves in a sound window: the part above the tracks, the tracks'
/// names, then the controls, the sound and the visible effects of the current track, and the lower edge.
class FocusAreas {
public:
    FocusAreas(const QMSoundWindowController &window, const QList<QWidget *> &above, QWidget *below) :
        _window(window), _above(above), _below(below) {}

    /// Gives the focus to the next area, or to the previous one. Open palettes come before the lower edge.
    /// While one of them is active, gives the focus to the area beside them.
    void focusNextArea(bool forwards) const;
    /// Moves the focus within its area, as the Tab key does. Names follow each other in the order of the
    /// tracks. Returns false if the focus is in no area.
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
