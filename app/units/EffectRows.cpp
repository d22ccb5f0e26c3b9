/*
 * Shows a rack as a table with one column and turns edits and drops into new lists of effects.
 * Inserting, removing and moving don't touch the stored list. They build a changed copy and hand
 * it to the virtual change(), which by default passes it to setEffects(), the one place that
 * replaces the list. A drag carries two forms of the same rows: their numbers for a move, and full
 * snapshots for a copy.
 */
#include "app/units/EffectRows.h"

#include "framework/sources/QMEffectUnit.h"
#include "framework/sources/QMEffectUnitManager.h"
#include "platform/base/KeyedArchive.h"
#include "platform/base/PropertyList.h"
#include "platform/base/Text.h"

#include <QMimeData>
#include <algorithm>

static constexpr auto DraggedRows = "com.quillmarsh.velmora.effect-rows";
static constexpr auto DraggedEffects = "com.quillmarsh.velmora.effects";

// Compares the pointers, not the settings. The same objects in the same order are just redrawn,
// which keeps the selection, while another list resets the model and so clears it.
void EffectRows::setEffects(const Effects &effects) {
    if (effects == _effects) {
        if (!effects.empty())
            Q_EMIT dataChanged(index(0, 0), index(rowCount() - 1, 0));
        return;
    }
    beginResetModel();
    _effects = effects;
    endResetModel();
}

// Rows out of range are clamped: in a rack of three, 9 becomes 3 and -1 becomes 0. The signal
// comes after change(), so that by default the new rows exist when listeners hear of them.
void EffectRows::insert(int row, const Effects &effects) {
    const int place = std::clamp(row, 0, rowCount());
    Effects changed = _effects;
    changed.insert(changed.begin() + place, effects.begin(), effects.end());
    change(changed, tr("Add Effects"));
    Q_EMIT arrived(place, int(effects.size()));
}

// Collects what stays instead of erasing row by row, so the numbers remain valid throughout, and
// their order or duplicates don't matter.
void EffectRows::remove(const QList<int> &rows) {
    Effects changed;
    for (int row = 0; row < rowCount(); row++)
        if (!rows.contains(row))
            changed.push_back(_effects[size_t(row)]);
    change(changed, tr("Remove Effects"));
}

// Sorts the effects into three groups and joins them again. Example: moving rows 0 and 2 of A B C
// D above row 3 gives before = B, moved = A C and behind = D, so the result is B A C D and
// arrived(1, 2) is emitted.
void EffectRows::move(const QList<int> &rows, int row) {
    const int place = std::clamp(row, 0, rowCount());
    Effects before, moved, behind;
    for (int i = 0; i < rowCount(); i++)
        (rows.contains(i) ? moved : i < place ? before : behind).push_back(_effects[size_t(i)]);
    const auto first = int(before.size());
    before.insert(before.end(), moved.begin(), moved.end());
    before.insert(before.end(), behind.begin(), behind.end());
    // Effects dropped where they already were cause no change, and so no step to undo, but
    // arrived() still reports them.
    if (before != _effects)
        change(before, tr("Move Effects"));
    Q_EMIT arrived(first, int(moved.size()));
}

QVariant EffectRows::data(const QModelIndex &index, int role) const {
    const QMEffectUnit &effect = *_effects[size_t(index.row())];
    if (role == Qt::DisplayRole)
        return effect.name();
    if (role == Qt::ToolTipRole) {
        QStringList lines{effect.name(), effect.isInstalled() ? effect.manufacturer() : tr("Not installed")};
        if (_canBypass && effect.isInstalled())
            lines += tr("Double-click to change its settings");
        return platform::asToolTip(lines.join('\n'));
    }
    // The checkbox shows that an effect is on, so it is the opposite of bypass. setData() inverts
    // it in the same way.
    if (role == Qt::CheckStateRole && _canBypass)
        return effect.bypass() ? Qt::Unchecked : Qt::Checked;
    return {};
}

// Passes the wish on to setBypass(), which does nothing unless a subclass overrides it. Calling
// setEffects() with the same list afterwards redraws the checkbox.
bool EffectRows::setData(const QModelIndex &index, const QVariant &value, int role) {
    if (role != Qt::CheckStateRole)
        return false;
    setBypass(_effects[size_t(index.row())], value.toInt() == Qt::Unchecked);
    return true;
}

Qt::ItemFlags EffectRows::flags(const QModelIndex &index) const {
    // The invalid index stands for the table itself. As the rows lack this flag, effects are
    // dropped between them and not onto them.
    if (!index.isValid())
        return Qt::ItemIsDropEnabled;
    Qt::ItemFlags flags = Qt::ItemIsEnabled | Qt::ItemIsSelectable | Qt::ItemIsDragEnabled;
    flags.setFlag(Qt::ItemIsUserCheckable, _canBypass);
    return flags;
}

// Dragging

QStringList EffectRows::mimeTypes() const { return {DraggedRows, DraggedEffects}; }

static QVariantMap snapshotOf(const QMEffectUnit &effect) {
    return {{"name", effect.name()},
            {"manufacturer", effect.manufacturer()},
            {"bypass", effect.bypass()},
            {"missing", !effect.isInstalled()},
            {"settings", effect.settings()}};
}

/// Returns null if the value isn't an effect.
static std::shared_ptr<QMEffectUnit> effectOf(const QVariant &snapshot) {
    // Anything but a map becomes an empty map here, which then fails the check of the names.
    // Settings and bypass may be missing: they become an empty map and false.
    const QVariantMap map = snapshot.toMap();
    for (const char *key : {"name", "manufacturer"})
        if (map[key].typeId() != QMetaType::QString)
            return nullptr;
    const auto effect = QMEffectUnitManager::sharedInstance().unit(
        map["name"].toString(), map["manufacturer"].toString(), map["settings"].toMap());
    effect->setBypass(map["bypass"].toBool());
    return effect;
}

// Goes through the rows rather than the indexes, so the effects are in rack order however they
// were selected: choosing row 4 and then row 1 gives 1, 4.
QMimeData *EffectRows::mimeData(const QModelIndexList &indexes) const {
    QVariantList rows, effects;
    for (int row = 0; row < rowCount(); row++)
        if (indexes.contains(index(row, 0))) {
            rows += row;
            effects += snapshotOf(*_effects[size_t(row)]);
        }
    auto *data = new QMimeData;
    data->setData(DraggedRows, platform::writePropertyList(rows).value_or(QByteArray()));
    data->setData(DraggedEffects, platform::writeArchive(effects).value_or(QByteArray()));
    return data;
}

bool EffectRows::dropMimeData(const QMimeData *data, Qt::DropAction action, int row, int,
                              const QModelIndex &parent) {
    // A row of -1 means that the drop was not between rows: with a valid parent the effects go
    // above that row, otherwise to the end.
    const int place = row >= 0 ? row : parent.isValid() ? parent.row() : rowCount();
    // Row numbers have a meaning just in the rack they come from, so a drop from another rack has
    // to arrive as a copy.
    if (action == Qt::MoveAction) {
        QList<int> rows;
        for (const QVariant &moved :
             platform::readPropertyList(data->data(DraggedRows)).value_or(QVariant()).toList())
            rows += moved.toInt();
        move(rows, place);
        return !rows.isEmpty();
    }
    Effects effects;
    // All effects are rebuilt before the first is inserted, so one unreadable snapshot refuses the
    // whole drop and leaves the rack as it was.
    for (const QVariant &snapshot :
         platform::readArchive(data->data(DraggedEffects)).value_or(QVariant()).toList()) {
        effects.push_back(effectOf(snapshot));
        if (!effects.back())
            return false;
    }
    // Without this check, insert() would call change() and emit arrived() even with nothing to
    // add.
    if (!effects.empty())
        insert(place, effects);
    return !effects.empty();
}

#include "moc_EffectRows.cpp"
