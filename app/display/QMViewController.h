#pragma once

#include <cstdint>

struct QMMarker;

/// What the views of a sound window need from the window. Positions are frames of the document's timeline,
/// and sizes are points of the screen.
class QMViewController {
public:
    virtual ~QMViewController() = default;

    virtual double leftPos() const = 0;  ///< at the left edge of all views
    virtual double rightPos() const = 0; ///< at their right edge

    // Scroll all views together, as far as the sound allows:
    virtual void scrollTo(double position) = 0;           ///< moves the position to the left edge
    virtual void scrollTo(double left, double right) = 0; ///< zooms so that exactly this range is visible
    virtual void scrollBy(double points) = 0;             ///< towards the start
    void scrollToMiddle(double position) { scrollTo(position - (rightPos() - leftPos()) / 2); }
    /// Scrolls to a position that isn't visible, and shows it at this fraction of the width.
    virtual void showPosition(int64_t position, double proportion) = 0;
    /// Scrolls to the selection of the current track.
    virtual void moveToSelection() = 0;

    /// Opens the popover of a marker. A new marker is added to the sound when the user confirms.
    virtual void editMarker(const QMMarker &marker) = 0;
};
