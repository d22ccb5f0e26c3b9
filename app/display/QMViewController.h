#pragma once

#include <cstdint>

struct QMMarker;

/// What the views of a sound window ask of it. Positions count frames of the document's timeline, sizes
/// points of the screen.
class QMViewController {
public:
    virtual ~QMViewController() = default;

    virtual double leftPos() const = 0;  ///< at the left edge of all views
    virtual double rightPos() const = 0; ///< at their right edge

    // These scroll as far as the sound allows, and all views with them.
    virtual void scrollTo(double position) = 0;           ///< has it at the left edge
    virtual void scrollTo(double left, double right) = 0; ///< zooms so that just this range is seen
    virtual void scrollBy(double points) = 0;             ///< towards the start
    void scrollToMiddle(double position) { scrollTo(position - (rightPos() - leftPos()) / 2); }
    /// Brings a position that is out of sight to this part of the width.
    virtual void showPosition(int64_t position, double proportion) = 0;
    /// Brings what is selected in the current track into view.
    virtual void moveToSelection() = 0;

    /// Opens the marker's popover. One that the sound doesn't have yet comes into it when the user confirms.
    virtual void editMarker(const QMMarker &marker) = 0;
};
