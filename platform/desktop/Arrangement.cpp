#include "platform/desktop/Arrangement.h"

#include "platform/desktop/Forms.h"
#include "platform/desktop/OrderedList.h"
#include "platform/system/UserDefaults.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QPushButton>
#include <algorithm>

namespace platform {

namespace {

/// Lists all available items, beginning with those in the bar, in their order.
void fill(OrderedList &list, const QStringList &items, QList<std::pair<QString, QString>> choice) {
    std::ranges::stable_sort(choice, {}, [&](const auto &entry) {
        return size_t(items.indexOf(entry.first)); // items that aren't found come last
    });
    for (const auto &[identifier, title] : choice) {
        auto *row = new QListWidgetItem(title, &list);
        row->setData(Qt::UserRole, identifier);
        row->setCheckState(items.contains(identifier) ? Qt::Checked : Qt::Unchecked);
    }
    list.setCurrentRow(0);
}

QStringList chosenIn(const OrderedList &list) {
    QStringList chosen;
    for (int row = 0; row < list.count(); ++row)
        if (const QListWidgetItem *item = list.item(row); item->checkState() == Qt::Checked)
            chosen << item->data(Qt::UserRole).toString();
    return chosen;
}

} // namespace

QStringList Arrangement::current() const {
    const QVariant chosen = key.isEmpty() ? QVariant() : UserDefaults::standard().value(key);
    return chosen.isValid() ? chosen.toStringList() : items;
}

void Arrangement::ask(QWidget *window, const QString &title) const {
    auto *dialog = new QDialog(window);
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    loadForm("Arrangement", dialog);
    dialog->setWindowTitle(title);
    auto *list = dialog->findChild<OrderedList *>();
    fill(*list, current(), choice);
    const auto store = [dialog, key = key](const QVariant &chosen) {
        UserDefaults::standard().setValue(key, chosen);
        dialog->close();
    };
    const auto *buttons = dialog->findChild<QDialogButtonBox *>();
    QObject::connect(buttons, &QDialogButtonBox::accepted, dialog, [=] { store(chosenIn(*list)); });
    QObject::connect(buttons, &QDialogButtonBox::rejected, dialog, &QDialog::close);
    QObject::connect(buttons->button(QDialogButtonBox::RestoreDefaults), &QPushButton::clicked, dialog,
                     [=] { store({}); });
    dialog->open();
}

} // namespace platform
