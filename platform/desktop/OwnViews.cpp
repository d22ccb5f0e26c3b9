#include "platform/desktop/OwnViews.h"

#include <QAccessibleWidget>
#include <QComboBox>
#include <QLabel>
#include <QTimer>
#include <QToolButton>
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

/// Otherwise it would be a check box.
class ExclusiveButton : public QAccessibleWidget {
public:
    explicit ExclusiveButton(QToolButton *button) :
        QAccessibleWidget(button, QAccessible::RadioButton), _button(*button) {}

    QString text(QAccessible::Text kind) const override {
        const QString text = QAccessibleWidget::text(kind);
        return kind == QAccessible::Name && text.isEmpty() ? _button.text().remove('&') : text;
    }
    QAccessible::State state() const override {
        QAccessible::State state = QAccessibleWidget::state();
        state.checkable = true;
        state.checked = _button.isChecked();
        return state;
    }
    QStringList actionNames() const override { return {pressAction()}; }
    void doAction(const QString &) override { _button.click(); }

private:
    QToolButton &_button;
};

/// The label is the list's buddy, and says nothing about the field.
QString nameOf(const QComboBox &list) {
    if (!list.accessibleName().isEmpty())
        return list.accessibleName();
    const QList<QLabel *> labels = list.window()->findChildren<QLabel *>();
    const auto label = std::ranges::find(labels, &list, &QLabel::buddy);
    return label == labels.end() ? list.toolTip() : (*label)->text().remove('&');
}

/// Later, because a new name has readers ask for the object, which is just being made for them.
void nameLater(QWidget *field) {
    QTimer::singleShot(0, field, [field] {
        if (const auto *list = qobject_cast<QComboBox *>(field->parent()))
            field->setAccessibleName(nameOf(*list));
    });
}

/// On this desktop readers take what is chosen for the name of a list, and look for a label.
void labelLater(QComboBox *list) {
    QTimer::singleShot(0, list, [list] {
        if (list->accessibleName().isEmpty() || !list->parentWidget())
            return;
        auto *label = new QLabel(list->accessibleName(), list->parentWidget());
        label->setTextFormat(Qt::PlainText);
        label->setBuddy(list);
        label->hide();
    });
}

/// Asked for each class of an object, from its own one up: what comes to "QWidget" is nothing more special.
QAccessibleInterface *newInterface(const QString &className, QObject *object) {
    if (className == "QWidget")
        return new OwnView(static_cast<QWidget *>(object));
    if (className == "QLineEdit" && qobject_cast<QComboBox *>(object->parent()))
        nameLater(static_cast<QWidget *>(object));
    if (className == "QComboBox")
        labelLater(static_cast<QComboBox *>(object));
    if (auto *button = qobject_cast<QToolButton *>(object); button && button->autoExclusive())
        return new ExclusiveButton(button);
    return nullptr; // the usual one
}

} // namespace

void announceOwnViews() { QAccessible::installFactory(&newInterface); }

} // namespace platform
