/*
 * Walks the accessible tree of a window and lists what can have the focus but has no name and no
 * label. collect() goes down from the window, asks isNamed() about each focusable part it meets
 * and lets describe() write a line for those that fail. Parents come before their children in the
 * list.
 */
#include "tests/gallery/Names.h"

#include <QAccessible>
#include <QComboBox>
#include <QWidget>

/// A list tells what is chosen as its name.
static bool isNamed(const QAccessibleInterface &part) {
    // So only a name set by hand or a label counts here, or a list would pass by its chosen entry.
    if (const auto *list = qobject_cast<const QComboBox *>(part.object()))
        return !list->accessibleName().isEmpty() || !part.relations(QAccessible::Label).isEmpty();
    return !part.text(QAccessible::Name).trimmed().isEmpty() || !part.relations(QAccessible::Label).isEmpty();
}

static QString describe(const QAccessibleInterface &part) {
    const QObject *object = part.object();
    QString words = object ? QString("%1 \"%2\"").arg(object->metaObject()->className(), object->objectName())
                           : QString("role %1").arg(part.role());
    // The chain of parents tells where the part is, as in QPushButton "play" < QWidget < QDialog.
    // A part without an object has only its role.
    for (const QObject *parent = object ? object->parent() : nullptr; parent; parent = parent->parent())
        words += QString(" < %1").arg(parent->metaObject()->className());
    return words;
}

static void collect(QAccessibleInterface *part, QStringList &found) {
    // An invisible part ends the walk here, so its children are not looked at either.
    if (!part || part->state().invisible)
        return;
    if (part->state().focusable && !isNamed(*part))
        found += describe(*part);
    // The cells of tables have their texts, and there may be thousands.
    for (int i = 0; !part->tableInterface() && i < part->childCount(); i++)
        collect(part->child(i), found);
}

QStringList namelessIn(QWidget &window) {
    QStringList found;
    collect(QAccessible::queryAccessibleInterface(&window), found);
    return found;
}
