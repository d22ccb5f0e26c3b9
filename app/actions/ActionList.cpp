/*
 * Provides flat Qt models over the recent actions and the favourites of QMActionController. Each
 * model keeps a copy of the list it shows; when the controller reports a change, follow() fetches
 * the current list and show() turns the difference into model signals. Edits to the favourites go
 * the other way: they alter a copy and hand it to setFavourites(), without touching the model's
 * own rows. Dragged or copied rows carry both their numbers, for moves within a list, and stored
 * actions, for pasting.
 */
#include "app/actions/ActionList.h"

#include "framework/controls/QMTrashIcon.h"
#include "platform/base/KeyedArchive.h"
#include "platform/base/PropertyList.h"
#include "platform/base/Text.h"

#include <QMimeData>
#include <algorithm>
#include <set>

static constexpr const char *CopiedFormat = "COPIED_Action_ROWS_TYPE"; // an archive of stored actions
static constexpr const char *MovedFormat = QMTrashIcon::RowsFormat;

static QMActionController &controller() { return QMActionController::sharedInstance(); }

// Copies the list directly, since a virtual call made here would not reach a subclass. The
// connection can use follow(), because it runs later and then finds the override.
ActionList::ActionList(QObject *parent) : QAbstractListModel(parent), _actions(controller().actions()) {
    connect(&controller(), &QMActionController::changed, this, [this] { follow(); });
}

// The name counts too, so that a mere renaming reaches the views.
static bool looksTheSame(const QMRecordedAction &a, const QMRecordedAction &b) {
    return a.name == b.name && a.doesTheSameAs(b);
}

/// Shows other actions. If their number stays the same, so do the selection and any text that is being typed.
bool ActionList::show(const QList<QMRecordedAction> &actions) {
    if (std::ranges::equal(_actions, actions, looksTheSame))
        return false;
    // Two empty lists have already returned as equal, so lists of the same size have at least one
    // row here and index(0) is valid below.
    const bool sameSize = _actions.size() == actions.size();
    if (!sameSize)
        beginResetModel();
    _actions = actions;
    if (!sameSize)
        endResetModel();
    else
        Q_EMIT dataChanged(index(0), index(rowCount() - 1));
    return true;
}

void ActionList::follow() {
    if (show(controller().actions()) && rowCount() > 0)
        Q_EMIT arrived(rowCount() - 1, 1);
}

int ActionList::rowCount(const QModelIndex &parent) const {
    return parent.isValid() ? 0 : int(_actions.size());
}

QVariant ActionList::data(const QModelIndex &index, int role) const {
    const QString &name = _actions[index.row()].name;
    if (role == Qt::ToolTipRole)
        return platform::asToolTip(name);
    return role == Qt::DisplayRole || role == Qt::EditRole ? name : QVariant();
}

QVariant ActionList::headerData(int, Qt::Orientation orientation, int role) const {
    if (role == Qt::TextAlignmentRole)
        return int(Qt::AlignLeft | Qt::AlignVCenter);
    return orientation == Qt::Horizontal && role == Qt::DisplayRole ? title() : QVariant();
}

Qt::ItemFlags ActionList::flags(const QModelIndex &index) const {
    return index.isValid() ? Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsDragEnabled
                           : Qt::NoItemFlags;
}

QStringList ActionList::mimeTypes() const { return {CopiedFormat}; }

QMimeData *ActionList::mimeData(const QModelIndexList &indexes) const {
    // The set sorts and drops duplicates: rows given as 4, 1, 4 are stored as 1, 4, in the order
    // of the list.
    std::set<int> rows;
    for (const QModelIndex &index : indexes)
        rows.insert(index.row());
    QVariantList numbers, actions;
    for (const int row : rows) {
        numbers.append(row);
        actions.append(_actions[row].stored());
    }
    auto *data = new QMimeData;
    data->setData(MovedFormat, platform::writePropertyList(numbers).value_or(QByteArray()));
    data->setData(CopiedFormat, platform::writeArchive(actions).value_or(QByteArray()));
    return data;
}

FavouriteList::FavouriteList(QObject *parent) : ActionList(parent) { show(controller().favourites()); }

// Emits no arrived(), because insertInto() and add() do so with the rows concerned.
void FavouriteList::follow() { show(controller().favourites()); }

// The row must be from 0 to the size of `others`. The signal comes after the controller has the
// new list, because its numbers refer to that list.
void FavouriteList::insertInto(QList<QMRecordedAction> others, qsizetype row,
                               const QList<QMRecordedAction> &actions) {
    for (qsizetype i = 0; i < actions.size(); ++i)
        others.insert(row + i, actions[i]);
    controller().setFavourites(others);
    Q_EMIT arrived(int(row), int(actions.size()));
}

void FavouriteList::add(const QMRecordedAction &action) {
    const auto same = std::ranges::find_if(
        actions(), [&](const QMRecordedAction &other) { return other.doesTheSameAs(action); });
    // Without a match, this is the size of the list and thus the row for appending.
    const qsizetype row = same - actions().begin();
    row < actions().size() ? Q_EMIT arrived(int(row), 1) : insert(row, {action});
}

void FavouriteList::insert(qsizetype row, const QList<QMRecordedAction> &actions) {
    QList<QMRecordedAction> known = actions;
    known.removeIf([](const QMRecordedAction &action) { return !controller().isKnown(action); });
    // Only the upper end is limited here, so callers must not pass a negative row.
    insertInto(this->actions(), std::min(row, this->actions().size()), known);
}

bool FavouriteList::canPaste(const QMimeData *data) { return data && data->hasFormat(CopiedFormat); }

bool FavouriteList::paste(const QMimeData &data, qsizetype row) {
    const auto copied = platform::readArchive(data.data(CopiedFormat));
    if (!copied)
        return false;
    QList<QMRecordedAction> actions;
    for (const QVariant &stored : copied->toList())
        actions.append(QMRecordedAction::fromStored(stored));
    insert(row, actions);
    return true;
}

bool FavouriteList::move(const QVariantList &rows, qsizetype to) {
    QList<QMRecordedAction> others = actions(), moved;
    std::set<int, std::greater<>> fromTheLast;
    for (const QVariant &row : rows)
        if (row.toInt() >= 0 && row.toInt() < others.size())
            fromTheLast.insert(row.toInt());
    // Going from the last row to the first keeps the remaining numbers valid, and `to` drops by
    // one for each row taken from before it. Moving rows 1 and 3 of A B C D E to 4 takes out D (to
    // = 3), then B (to = 2), which leaves A C E. Inserting B D at 2 gives A C B D E.
    for (const int row : fromTheLast) {
        moved.prepend(others.takeAt(row));
        to -= row < to;
    }
    insertInto(others, to, moved);
    return true;
}

bool FavouriteList::dropMimeData(const QMimeData *data, Qt::DropAction action, int row, int,
                                 const QModelIndex &) {
    const qsizetype place = row < 0 ? actions().size() : row;
    if (action != Qt::MoveAction)
        return paste(*data, place);
    // These numbers refer to rows of this list. A plain ActionList offers only CopyAction, so its
    // drags are pasted above.
    const auto rows = platform::readPropertyList(data->data(MovedFormat));
    return rows && move(rows->toList(), place);
}

bool FavouriteList::setData(const QModelIndex &index, const QVariant &value, int) {
    QList<QMRecordedAction> renamed = actions();
    // A blank name leaves the old one in place.
    if (const QString name = value.toString().trimmed(); !name.isEmpty())
        renamed[index.row()].name = name;
    controller().setFavourites(renamed);
    return true;
}

bool FavouriteList::removeRows(int row, int count, const QModelIndex &) {
    QList<QMRecordedAction> others = actions();
    others.remove(row, count);
    controller().setFavourites(others);
    return true;
}

/// Lets actions be dropped only between the rows.
Qt::ItemFlags FavouriteList::flags(const QModelIndex &index) const {
    return index.isValid() ? ActionList::flags(index) | Qt::ItemIsEditable : Qt::ItemIsDropEnabled;
}

#include "moc_ActionList.cpp"
