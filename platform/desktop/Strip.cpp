#include "platform/desktop/Strip.h"

#include "platform/desktop/Forms.h"
#include "platform/desktop/OrderedList.h"
#include "platform/system/UserDefaults.h"

#include <QContextMenuEvent>
#include <QCoreApplication>
#include <QDialog>
#include <QDialogButtonBox>
#include <QHBoxLayout>
#include <QMenu>
#include <QPushButton>
#include <algorithm>

namespace platform {

namespace {

/// Shows all that there is to choose from: first what the strip holds, in its order.
void fill(OrderedList &list, const QStringList &items, QList<std::pair<QString, QString>> choice) {
    std::ranges::stable_sort(choice, {}, [&](const auto &entry) {
        return size_t(items.indexOf(entry.first)); // what isn't found comes last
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

Strip::Strip(QWidget *window, const Contents &contents) :
    QWidget(window), _contents(contents), _layout(new QHBoxLayout(this)) {
    setAutoFillBackground(true);
    hide();
    window->installEventFilter(this);
    UserDefaults::standard().observe(this, "QMShowStrip", &Strip::follow);
    showOrHide();
}

QPushButton *Strip::dress(QPushButton *button, const QColor &colour) {
    button->setFocusPolicy(Qt::NoFocus);
    button->setAutoDefault(false);
    // Of a palette's colour, desktops make a lighter one, on which the title is hard to read.
    if (colour.isValid())
        button->setStyleSheet(QString("QPushButton { background: %1; color: white; border-radius: 3px; "
                                      "min-width: 80px } QPushButton:pressed { background: %2 } "
                                      "QPushButton:disabled { background: gray }")
                                  .arg(colour.name(), colour.darker(130).name()));
    button->setMinimumHeight(36);
    return button;
}

QStringList Strip::items() const {
    const QVariant chosen =
        _contents.key.isEmpty() ? QVariant() : UserDefaults::standard().value(_contents.key);
    return chosen.isValid() ? chosen.toStringList() : _contents.items;
}

void Strip::reload() {
    for (const Item &item : std::exchange(_items, {}))
        delete item.widget;
    while (QLayoutItem *space = _layout->takeAt(0))
        delete space;
    for (const QString &identifier : items()) {
        if (identifier == Space) {
            _layout->addStretch();
        } else if (const Item item = _contents.make(identifier); item.widget) {
            _layout->addWidget(item.widget);
            _items << item;
        }
    }
    place();
}

/// The window keeps the size of what it shows beside the strip.
void Strip::showOrHide() {
    const bool wanted = UserDefaults::standard().boolean("QMShowStrip");
    if (wanted != isHidden())
        return;
    if (wanted)
        reload();
    setVisible(wanted);
    const int height = wanted ? sizeHint().height() : 0;
    const int before = window()->contentsMargins().bottom();
    window()->setContentsMargins(0, 0, 0, height);
    if (window()->isVisible() && !window()->isMaximized() && !window()->isFullScreen())
        window()->resize(window()->width(), window()->height() + height - before);
    place();
}

void Strip::place() {
    const int height = window()->contentsMargins().bottom();
    setGeometry(0, window()->height() - height, window()->width(), height);

    QList<Item> shown = _items;
    std::ranges::stable_sort(shown, std::greater(), &Item::priority);
    for (const Item &item : shown)
        item.widget->show();
    while (!shown.isEmpty() && _layout->minimumSize().width() > width())
        shown.takeLast().widget->hide();
}

bool Strip::eventFilter(QObject *, QEvent *event) {
    if (event->type() == QEvent::Resize && !isHidden())
        place();
    return false;
}

void Strip::contextMenuEvent(QContextMenuEvent *event) {
    if (_contents.choice.isEmpty())
        return;
    QMenu menu;
    menu.addAction(QCoreApplication::translate("Strip", "Arrange..."), this, &Strip::arrange);
    menu.exec(event->globalPos());
}

void Strip::arrange() {
    auto *dialog = new QDialog(window());
    dialog->setAttribute(Qt::WA_DeleteOnClose);
    loadForm("ArrangeStrip", dialog);
    auto *list = dialog->findChild<OrderedList *>();
    fill(*list, items(), _contents.choice);
    const auto store = [this, dialog](const QVariant &chosen) {
        UserDefaults::standard().setValue(_contents.key, chosen);
        reload();
        dialog->close();
    };
    const auto *buttons = dialog->findChild<QDialogButtonBox *>();
    connect(buttons, &QDialogButtonBox::accepted, this, [=] { store(chosenIn(*list)); });
    connect(buttons, &QDialogButtonBox::rejected, dialog, &QDialog::close);
    connect(buttons->button(QDialogButtonBox::RestoreDefaults), &QPushButton::clicked, this,
            [=] { store({}); });
    dialog->open();
}

} // namespace platform
