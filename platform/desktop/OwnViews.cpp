#include "platform/desktop/OwnViews.h"

#include <QAccessibleWidget>
#include <QWidget>

namespace platform {

namespace {

/// Otherwise a plain widget has the role of a mere part of its window, which readers skip.
class OwnView : public QAccessibleWidget {
public:
    using QAccessibleWidget::QAccessibleWidget;

    QAccessible::Role role() const override {
        if (widget()->accessibleName().isEmpty())
            return QAccessibleWidget::role();
        return childCount() > 0 ? QAccessible::Grouping : QAccessible::Canvas;
    }
};

/// Asked for each class of an object, from its own one up: what comes to this one is nothing more special.
QAccessibleInterface *newOwnView(const QString &className, QObject *object) {
    return className == "QWidget" ? new OwnView(static_cast<QWidget *>(object)) : nullptr;
}

} // namespace

void announceOwnViews() { QAccessible::installFactory(&newOwnView); }

} // namespace platform
