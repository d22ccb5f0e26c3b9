#include "app/radio/FavoriteStreams.h"

#include "app/radio/QMStreamDataSource.h"
#include "platform/audio/Devices.h"
#include "platform/base/PropertyList.h"
#include "platform/base/Text.h"
#include "platform/desktop/Forms.h"
#include "platform/system/UserDefaults.h"

#include <QCoreApplication>
#include <QMimeData>

static const char Favorites[] = "QMFavoriteStreams";

static void addFormClass() { platform::addFormClass<FavoriteStreams>("FavoriteStreams"); }
Q_COREAPP_STARTUP_FUNCTION(addFormClass)

FavoriteStreams::FavoriteStreams(QWidget *parent) : OrderedList(parent) {
    setRemovable(tr("Drop stations here to record from them"));
    setDragDropMode(DragDrop);
    setDefaultDropAction(Qt::MoveAction);
    setUniformItemSizes(true);
    for (const QVariant &station : platform::UserDefaults::standard().value(Favorites).toList())
        addStream(count(), station.toMap());
    for (const auto change : {&QAbstractItemModel::rowsInserted, &QAbstractItemModel::rowsRemoved})
        connect(model(), change, this, &FavoriteStreams::save);
    connect(model(), &QAbstractItemModel::rowsMoved, this, &FavoriteStreams::save);
}

Station FavoriteStreams::stationAt(int row) const {
    return row >= 0 && row < count() ? item(row)->data(Qt::UserRole).toMap() : Station();
}

/// Inserts a station. If it is already in the list, it is moved.
void FavoriteStreams::addStream(int row, Station station) {
    for (int other = count() - 1; other >= 0; other--)
        if (stationAt(other)["url"] == station["url"]) {
            delete takeItem(other);
            row -= int(other < row);
        }
    const QString name = station["stream"].toString();
    station["editable"] = "1";
    auto *item = new QListWidgetItem(name);
    item->setToolTip(platform::asToolTip(name));
    item->setData(Qt::UserRole, station);
    insertItem(row, item);
}

QStringList FavoriteStreams::mimeTypes() const {
    return OrderedList::mimeTypes() << QMStreamDataSource::DragType;
}

bool FavoriteStreams::dropMimeData(int row, const QMimeData *data, Qt::DropAction) {
    const auto station = platform::readPropertyList(data->data(QMStreamDataSource::DragType));
    if (!station || station->toMap()["url"].toString().isEmpty())
        return false;
    addStream(row, station->toMap());
    return true;
}

void FavoriteStreams::save() {
    QVariantList stations;
    for (int row = 0; row < count(); row++)
        stations.push_back(stationAt(row));
    platform::UserDefaults::standard().setValue(Favorites, stations);
    Q_EMIT platform::Devices::shared().changed();
}

#include "moc_FavoriteStreams.cpp"
