#include "platform/desktop/FocusFrame.h"

#include <QPainter>
#include <QStyleOptionFocusRect>
#include <QWidget>

namespace platform {

void paintFocusFrame(QPainter &painter, const QWidget &view, const QRect &place) {
    if (!view.hasFocus())
        return;
    QStyleOptionFocusRect frame;
    frame.initFrom(&view);
    frame.rect = place;
    view.style()->drawPrimitive(QStyle::PE_FrameFocusRect, &frame, &painter);
}

} // namespace platform
