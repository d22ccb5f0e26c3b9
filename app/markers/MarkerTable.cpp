#include "app/markers/MarkerTable.h"

#include "app/markers/MarkerEditing.h"
#include "framework/controls/QMSoundUnitManager.h"
#include "platform/system/UserDefaults.h"

#include <algorithm>

MarkerTable::MarkerTable(QObject *parent) : QAbstractTableModel(parent) {
    for (const char *key : {"QMDisplayFormat", "QMDisplayUnit", "QMDefaultRythm"})
        platform::UserDefaults::standard().observe(this, key, &MarkerTable::showPositions);
}

void MarkerTable::setList(const std::shared_ptr<QMMarkerList> &list) {
    if (_list)
        platform::Notifications::ignore(this, QMMarkerList::Changed, _list);
    _list = list;
    if (_list)
        platform::Notifications::observe(this, QMMarkerList::Changed, _list, &MarkerTable::follow);
    beginResetModel();
    _markers = _list ? _list->markers() : QMMarkerList::Markers();
    endResetModel();
}

void MarkerTable::setTimeBase(const QMTimeBase &timeBase) {
    if (timeBase.rate == _timeBase.rate && timeBase.tempo == _timeBase.tempo)
        return;
    _timeBase = timeBase;
    showPositions();
}

void MarkerTable::showPositions(const platform::Notice &) {
    if (!_markers.empty())
        Q_EMIT dataChanged(index(0, Position), index(rowCount() - 1, Position));
}

/// Compares the new markers with the old ones, and announces the rows between the first and the last
/// difference.
void MarkerTable::follow(const platform::Notice &) {
    const QMMarkerList::Markers now = _list->markers();
    const auto first = int(std::ranges::mismatch(_markers, now).in1 - _markers.begin());
    const int before = rowCount() - first, after = int(now.size()) - first;
    int same = 0; // the number of equal rows at the end
    while (same < std::min(before, after) && *(_markers.rbegin() + same) == *(now.rbegin() + same))
        ++same;
    // The number of rows that exist before and after the change.
    const int both = std::min(before, after) - same;
    const int next = first + both;
    if (before > after)
        beginRemoveRows({}, next, next + before - after - 1);
    else if (after > before)
        beginInsertRows({}, next, next + after - before - 1);
    _markers = now;
    if (before > after)
        endRemoveRows();
    else if (after > before)
        endInsertRows();
    if (both > 0)
        Q_EMIT dataChanged(index(first, 0), index(next - 1, Columns - 1));
}

int MarkerTable::rowCount(const QModelIndex &parent) const {
    return parent.isValid() ? 0 : int(_markers.size());
}

int MarkerTable::columnCount(const QModelIndex &parent) const { return parent.isValid() ? 0 : Columns; }

QString MarkerTable::position(const QMMarker &marker) const {
    return QMSoundUnitManager::stringForLength(marker.position, _timeBase.rate, _timeBase.tempo);
}

QVariant MarkerTable::data(const QModelIndex &index, int role) const {
    const QMMarker &marker = _markers[size_t(index.row())];
    if (role == Qt::DecorationRole && index.column() == Color)
        return markerColorIcon(marker.colorIndex);
    if (role == Qt::EditRole && index.column() == Color)
        return marker.colorIndex;
    if ((role == Qt::ToolTipRole || role == Qt::AccessibleTextRole) && index.column() == Color)
        return markerColorName(marker.colorIndex);
    if (role == Qt::ToolTipRole && index.column() == Name)
        return "<p>" + marker.name.toHtmlEscaped() + "</p>";
    if ((role != Qt::DisplayRole && role != Qt::EditRole) || index.column() == Color)
        return {};
    return index.column() == Name ? marker.name : position(marker);
}

/// Changes a marker. If the text of a position wasn't edited, the position stays exactly the same, although
/// the text may be rounded.
bool MarkerTable::setData(const QModelIndex &index, const QVariant &value, int) {
    const QMMarker marker = _markers[size_t(index.row())];
    QMMarker changed = marker;
    if (index.column() == Color)
        changed.colorIndex = value.toInt();
    else if (index.column() == Name)
        changed.name = value.toString();
    else if (value.toString() != position(marker))
        changed.position =
            QMSoundUnitManager::lengthForString(value.toString(), _timeBase.rate, _timeBase.tempo)
                .value_or(marker.position);
    changed.position = std::max<int64_t>(0, changed.position);
    replaceMarker(*_list, marker, changed);
    return true;
}

QVariant MarkerTable::headerData(int section, Qt::Orientation orientation, int role) const {
    if (orientation != Qt::Horizontal)
        return {};
    const QString titles[] = {tr("Color"), tr("Name"), tr("Position")};
    if (role == Qt::TextAlignmentRole)
        return int(Qt::AlignLeft | Qt::AlignVCenter);
    const bool isShown = role == Qt::DisplayRole && section != Color;
    return isShown || role == Qt::AccessibleTextRole || role == Qt::ToolTipRole ? titles[section]
                                                                                : QVariant();
}

Qt::ItemFlags MarkerTable::flags(const QModelIndex &index) const {
    return QAbstractTableModel::flags(index) | Qt::ItemIsEditable;
}

#include "moc_MarkerTable.cpp"
