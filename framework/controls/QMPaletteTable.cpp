#include "framework/controls/QMPaletteTable.h"

#include "platform/desktop/FocusFrame.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QPainter>

QMPaletteTable::QMPaletteTable() {
    setFrameShape(NoFrame);
    setShowGrid(false);
    setWordWrap(false);
    setTabKeyNavigation(false);
    horizontalHeader()->setHighlightSections(false);
    verticalHeader()->hide();
    verticalHeader()->setSectionResizeMode(QHeaderView::Fixed);
    verticalHeader()->setDefaultSectionSize(fontMetrics().height() + 8);
}

/// Keeps input methods away. The Chinese one, for example, would take the letters that go to the document.
QVariant QMPaletteTable::inputMethodQuery(Qt::InputMethodQuery query) const {
    return query == Qt::ImEnabled ? QVariant(false) : QMTableView::inputMethodQuery(query);
}

void QMPaletteTable::keyPressEvent(QKeyEvent *event) {
    if (event->modifiers() & ~(Qt::KeypadModifier | Qt::ShiftModifier))
        return event->ignore();
    switch (event->key()) {
    case Qt::Key_Backspace: // otherwise the document would delete sound
        return void(platform::perform({.command = "clear:"}, this));
    case Qt::Key_Up:
    case Qt::Key_Down:
    case Qt::Key_PageUp:
    case Qt::Key_PageDown:
    case Qt::Key_Home:
    case Qt::Key_End:
    case Qt::Key_Left:
    case Qt::Key_Right:
    case Qt::Key_F2:
    case Qt::Key_Delete:
        return QMTableView::keyPressEvent(event);
    default:
        event->ignore();
    }
}

/// Shows the focus also where no row can show it.
void QMPaletteTable::paintEvent(QPaintEvent *event) {
    QMTableView::paintEvent(event);
    if (currentIndex().isValid())
        return;
    QPainter painter(viewport());
    platform::paintFocusFrame(painter, *this, viewport()->rect());
}
