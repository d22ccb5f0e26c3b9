#pragma once

class QPainter;
class QRect;
class QWidget;

namespace platform {

/// Draws the desktop's focus frame in a view that draws itself, if the view has the focus and the user works
/// with the keyboard.
void paintFocusFrame(QPainter &painter, const QWidget &view, const QRect &place);

} // namespace platform
