#include "platform/desktop/OwnViews.h"

#include <QAccessibleWidget>
#include <QWidget>
#include <algorithm>

namespace platform {

namespace {

/// Otherwise a plain widget has the role of a mere part of its window, which readers skip.
class OwnView : public QAccessibleWidget {
public:
    using QAccessibleWidget::QAccessibleWidget;

    QAccessible::Role role() const override {
        if (widget()->accessibleName().isEmpty())
            return QAccessibleWidget::role();
        const QList<QWidget *> parts = widget()->findChildren<QWidget *>();
        const bool holdsControls = std::ranges::any_of(
            parts, [](const QWidget *part) { return part->focusPolicy() & Qt::TabFocus; });
        return holdsControls ? QAccessible::Grouping : QAccessible::Canvas;
    }
};

/// Asked for each class of an object, from its own one up: what comes to this one is nothing more special.
QAccessibleInterface *newOwnView(const QString &className, QObject *object) {
    return className == "QWidget" ? new OwnView(static_cast<QWidget *>(object)) : nullptr;
}

} // namespace

void announceOwnViews() { QAccessible::installFactory(&newOwnView); }

} // namespace platform
