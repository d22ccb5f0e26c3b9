#pragma once

#include "app/radio/StationDirectory.h"
#include "platform/desktop/OrderedList.h"

/// The user's favourite stations, from which he can record, in his own order. They are stored in the
/// settings, and lists of inputs follow each change.
class FavoriteStreams : public platform::OrderedList {
    Q_OBJECT
public:
    explicit FavoriteStreams(QWidget *parent = nullptr);

    Station stationAt(int row) const; ///< empty if there is no such row
    void addStream(int row, Station station);

protected:
    QStringList mimeTypes() const override;
    bool dropMimeData(int row, const QMimeData *data, Qt::DropAction action) override;

private:
    void save();
};
