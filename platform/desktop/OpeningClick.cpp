#include <QApplication>
#include <QCursor>
#include <QMouseEvent>
#include <QWidget>
#include <optional>

namespace platform {

namespace {

bool isFar(const QPointF &from, const QPointF &to) {
    return (to - from).manhattanLength() > QApplication::startDragDistance();
}

/// Keeps the click that opens a menu from choosing an entry as well. On Wayland, the desktop moves a menu
/// that wouldn't fit on the screen, perhaps under the pointer. Qt doesn't hear of this: it believes that the
/// pointer has moved to an entry, which the end of the click chooses.
class OpeningClick : public QObject {
public:
    using QObject::QObject;

    bool eventFilter(QObject *object, QEvent *event) override {
        const QEvent::Type type = event->type();
        if (!object->isWidgetType())
            return false;
        if (type == QEvent::MouseButtonPress)
            _found.reset();
        if (type == QEvent::Enter)
            noteEntered(*static_cast<QWidget *>(object), static_cast<QEnterEvent *>(event)->globalPosition());
        if (!_found || (type != QEvent::MouseMove && type != QEvent::MouseButtonRelease))
            return false;
        const bool rests = !isFar(*_found, static_cast<QMouseEvent *>(event)->globalPosition());
        if (!rests || type == QEvent::MouseButtonRelease)
            _found.reset();
        return rests;
    }

private:
    void noteEntered(const QWidget &widget, const QPointF &place) {
        if (widget.window()->windowType() == Qt::Popup && QApplication::mouseButtons() &&
            isFar(QCursor::pos(), place))
            _found = place;
    }

    /// Where the pressed pointer was when a menu appeared under it, as Qt believes. It is set until the
    /// pointer moves.
    std::optional<QPointF> _found;
};

void watch() {
    if (qobject_cast<QApplication *>(QCoreApplication::instance()))
        qApp->installEventFilter(new OpeningClick(qApp));
}
Q_COREAPP_STARTUP_FUNCTION(watch)

} // namespace

} // namespace platform
