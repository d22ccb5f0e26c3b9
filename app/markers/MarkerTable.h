#pragma once

#include "framework/controls/Converters.h"
#include "framework/model/QMMarkerList.h"
#include "platform/events/Notifications.h"

#include <QAbstractTableModel>

/// The markers of a list as editable rows, in the same order. When the list changes, views are told only
/// about the rows that differ, so that the selection and unfinished typing are preserved.
class MarkerTable : public QAbstractTableModel {
    Q_OBJECT
public:
    enum Column { Color, Name, Position, Columns };

    explicit MarkerTable(QObject *parent);

    /// Sets the list, or removes it if null.
    void setList(const std::shared_ptr<QMMarkerList> &list);
    const std::shared_ptr<QMMarkerList> &list() const { return _list; }
    /// Sets the rate and the tempo for showing positions.
    void setTimeBase(const QMTimeBase &timeBase);

    const QMMarkerList::Markers &markers() const { return _markers; }

    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    bool setData(const QModelIndex &index, const QVariant &value, int role = Qt::EditRole) override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;

private:
    void follow(const platform::Notice & = {});
    void showPositions(const platform::Notice & = {});
    QString position(const QMMarker &marker) const;

    std::shared_ptr<QMMarkerList> _list;
    QMMarkerList::Markers _markers; ///< the rows that views currently know
    QMTimeBase _timeBase;
};
