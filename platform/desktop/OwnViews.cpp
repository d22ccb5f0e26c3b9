#include "platform/desktop/OwnViews.h"

#include <QAccessibleWidget>
#include <QComboBox>
#include <QDBusConnection>
#include <QDBusMessage>
#include <QDBusVariant>
#include <QLabel>
#include <QLibraryInfo>
#include <QTimer>
#include <QToolButton>
#include <QVersionNumber>
#include <algorithm>

namespace platform {

namespace {

/// Qt gives a plain widget the role of a part of its window, which screen readers skip.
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

/// Qt would present the button as a check box.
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

/// Returns the name of a list for its text field, because the label's buddy is only the list.
QString nameOf(const QComboBox &list) {
    if (!list.accessibleName().isEmpty())
        return list.accessibleName();
    const QList<QLabel *> labels = list.window()->findChildren<QLabel *>();
    const auto label = std::ranges::find(labels, &list, &QLabel::buddy);
    return label == labels.end() ? list.toolTip() : (*label)->text().remove('&');
}

/// Sets the name later, because a new name makes screen readers ask for the object, which is just being
/// created for them.
void nameLater(QWidget *field) {
    QTimer::singleShot(0, field, [field] {
        if (const auto *list = qobject_cast<QComboBox *>(field->parent()))
            field->setAccessibleName(nameOf(*list));
    });
}

/// Older versions of Qt don't tell screen readers the text of a new description, nor the entry of a list.
bool qtTellsTexts() { return QLibraryInfo::version() >= QVersionNumber(6, 8); }

/// Adds a hidden label, because screen readers of this desktop would otherwise use the current entry as the
/// name of a list. This happens later, like nameLater().
void labelLater(QComboBox *list) {
    QTimer::singleShot(0, list, [list] {
        if (!qtTellsTexts() && !list->isEditable()) {
            describe(list, list->currentText());
            QObject::connect(list, &QComboBox::currentTextChanged, list,
                             [list](const QString &entry) { describe(list, entry); });
        }
        if (list->accessibleName().isEmpty() || !list->parentWidget())
            return;
        auto *label = new QLabel(list->accessibleName(), list->parentWidget());
        label->setTextFormat(Qt::PlainText);
        label->setBuddy(list);
        label->hide();
    });
}

/// Called for each class of an object, beginning with its own. If it is called for "QWidget", no derived
/// class has a special interface.
QAccessibleInterface *newInterface(const QString &className, QObject *object) {
    if (className == "QWidget")
        return new OwnView(static_cast<QWidget *>(object));
    if (className == "QLineEdit" && qobject_cast<QComboBox *>(object->parent()))
        nameLater(static_cast<QWidget *>(object));
    if (className == "QComboBox")
        labelLater(static_cast<QComboBox *>(object));
    if (auto *button = qobject_cast<QToolButton *>(object); button && button->autoExclusive())
        return new ExclusiveButton(button);
    return nullptr; // uses Qt's default
}

} // namespace

void announceOwnViews() { QAccessible::installFactory(&newInterface); }

void describe(QWidget *view, const QString &text) {
    if (text == view->accessibleDescription())
        return;
    view->setAccessibleDescription(text);
    if (qtTellsTexts() || !QAccessible::isActive())
        return;
    const QAccessible::Id id = QAccessible::uniqueId(QAccessible::queryAccessibleInterface(view));
    QDBusMessage signal = QDBusMessage::createSignal("/org/a11y/atspi/accessible/" + QString::number(id),
                                                     "org.a11y.atspi.Event.Object", "PropertyChange");
    signal.setArguments(
        {"accessible-description", 0, 0, QVariant::fromValue(QDBusVariant(text)), QVariantMap()});
    QDBusConnection("a11y").send(signal); // the name that Qt gives its connection
}

} // namespace platform
