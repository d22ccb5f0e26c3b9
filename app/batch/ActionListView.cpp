#include "app/batch/ActionListView.h"

#include "framework/effects/QMBatchActionManager.h"
#include "platform/desktop/Forms.h"

#include <QCoreApplication>
#include <QMimeData>

static constexpr auto CopiedRows = "COPIED_ROWS_TYPE";

static void addFormClass() { platform::addFormClass<ActionListView>("ActionListView"); }
Q_COREAPP_STARTUP_FUNCTION(addFormClass)

namespace {
struct Row : QListWidgetItem {
    explicit Row(const std::shared_ptr<QMBatchAction> &action) : action(action) { setText(action->name()); }
    const std::shared_ptr<QMBatchAction> action;
};
} // namespace

static std::shared_ptr<QMBatchAction> actionOf(const QListWidgetItem *row) {
    return static_cast<const Row *>(row)->action;
}

ActionListView::ActionListView(QWidget *parent) : OrderedList(parent) {
    setRemovable(tr("Add what is to be done with each file."));
    setDragDropMode(DragDrop);
    setDefaultDropAction(Qt::MoveAction);
    setAccessibleName(tr("Actions"));
    for (const auto signal : {&QAbstractItemModel::rowsInserted, &QAbstractItemModel::rowsRemoved})
        connect(model(), signal, this, &ActionListView::changed);
    connect(model(), &QAbstractItemModel::rowsMoved, this, &ActionListView::changed);
}

ActionListView::Actions ActionListView::actions() const {
    Actions actions;
    for (int row = 0; row < count(); ++row)
        actions.push_back(actionOf(item(row)));
    return actions;
}

void ActionListView::insert(int row, const Actions &actions) {
    for (size_t index = 0; index < actions.size(); ++index)
        insertItem(row + int(index), new Row(actions[index]));
    selectRows(row, int(actions.size()));
}

std::shared_ptr<QMBatchAction> ActionListView::selectedWithSettings() const {
    const QList<QListWidgetItem *> selected = selectedItems();
    const auto action = selected.size() == 1 ? actionOf(selected[0]) : nullptr;
    return action && action->hasSettings() ? action : nullptr;
}

void ActionListView::showNames() {
    for (int row = 0; row < count(); ++row)
        item(row)->setText(actionOf(item(row))->name());
}

// Dragging

QStringList ActionListView::mimeTypes() const { return {CopiedRows}; }

QMimeData *ActionListView::mimeData(const QList<QListWidgetItem *> &) const {
    QVariantList actions;
    for (const int row : selectedRows())
        actions += platform::archivedValue(actionOf(item(row)));
    auto *data = new QMimeData;
    data->setData(CopiedRows, platform::writeArchive(actions).value_or(QByteArray()));
    return data;
}

bool ActionListView::dropMimeData(int row, const QMimeData *data, Qt::DropAction) {
    const auto read =
        platform::readArchive(data->data(CopiedRows), QMBatchActionManager::sharedInstance().decoders());
    if (!read)
        return false;
    Actions copies;
    for (const QVariant &value : read->toList())
        if (const auto action = platform::archivedObject<QMBatchAction>(value))
            copies.push_back(action);
    insert(row, copies);
    return !copies.empty();
}

#include "moc_ActionListView.cpp"
