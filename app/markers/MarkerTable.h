#pragma once

#include "framework/controls/Converters.h"
#include "framework/model/QMMarkerList.h"
#include "platform/events/Notifications.h"

#include <QAbstractTableModel>

/// The markers of a list as rows that can be edited, in their order. It follows the list, and tells views no
/// more than what changed, so that what is chosen and what is being typed stay.
class MarkerTable : public QAbstractTableModel {
    Q_OBJECT
public:
    enum Column { Color, Name, Position, Columns };

    explicit MarkerTable(QObject *parent);

    /// Null: there is none.
    void setList(const std::shared_ptr<QMMarkerList> &list);
    const std::shared_ptr<QMMarkerList> &list() const { return _list; }
    /// In which positions are shown.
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
    QMMarkerList::Markers _markers; ///< as views know them
    QMTimeBase _timeBase;
};
