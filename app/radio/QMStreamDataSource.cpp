#include "app/radio/QMStreamDataSource.h"

#include "platform/base/PropertyList.h"
#include "platform/base/Text.h"
#include "platform/desktop/Appearance.h"
#include "platform/events/Threads.h"
#include "platform/system/UserDefaults.h"

#include <QMimeData>
#include <QPointer>

using platform::UserDefaults;

static const char OwnStations[] = "QMPersonalStations", KnownGenres[] = "QMStreamGenres";

/// Data of the first cell in a station's row.
enum Role { StationRole = Qt::UserRole, SearchedRole };

/// Adds a station to the row of its genre.
static void insert(QStandardItem &genre, int row, const Station &station) {
    QList<QStandardItem *> cells;
    for (const char *key : {"stream", "format", "bitrate"}) {
        cells += new QStandardItem(station[key].toString());
        cells.last()->setToolTip(platform::asToolTip(station["stream"].toString()));
    }
    cells.first()->setData(station, StationRole);
    cells.first()->setData(station["stream"].toString() + '\n' + station["url"].toString(), SearchedRole);
    genre.insertRow(row, cells);
}

static QStandardItem *itemOf(const QString &genre, const QVariantList &stations) {
    auto *item = new QStandardItem(genre);
    for (const QVariant &station : stations)
        insert(*item, item->rowCount(), station.toMap());
    return item;
}

QMStreamDataSource::QMStreamDataSource(QObject *parent) : QStandardItemModel(parent) {
    setHorizontalHeaderLabels({tr("Station"), tr("Format"), tr("Rate")});
    auto *directory = new QStandardItem(tr("Icecast Directory"));
    appendRow(directory);
    const auto colour = [directory] {
        directory->setForeground(platform::Appearance::shared().isDark() ? Qt::cyan : Qt::blue);
    };
    connect(&platform::Appearance::shared(), &platform::Appearance::changed, this, colour);
    colour();
    const QVariantMap own = UserDefaults::standard().value(OwnStations).toMap();
    for (auto genre = own.begin(); genre != own.end(); ++genre)
        appendRow(itemOf(genre.key(), genre->toMap()["children"].toList()));
}

void QMStreamDataSource::getDirectory() {
    if (_isGetting || item(0)->hasChildren())
        return;
    _isGetting = true;
    platform::async([self = QPointer(this)] {
        platform::inMainAsync([self, genres = fetchStationDirectory()] {
            if (self)
                self->takeDirectory(genres);
        });
    });
}

void QMStreamDataSource::takeDirectory(const platform::Result<Genres> &genres) {
    _isGetting = false;
    _problem = genres ? QString() : tr("Your own stations still work. (%1)").arg(genres.error().text);
    item(0)->setText(genres ? tr("Icecast Directory") : tr("The station directory cannot be reached"));
    item(0)->setToolTip(platform::asToolTip(_problem));
    if (!genres) {
        Q_EMIT directoryFailed();
        return;
    }
    QList<QStandardItem *> items;
    for (const Genre &genre : *genres)
        items += itemOf(genre.name, {genre.stations.begin(), genre.stations.end()});
    item(0)->appendRows(items);
}

// The user's own stations

int QMStreamDataSource::rowOfGenre(const QString &name) const {
    int row = 1; // behind the directory
    while (row < rowCount() && item(row)->text() < name)
        row++;
    return row;
}

void QMStreamDataSource::store() const {
    QVariantMap stored;
    for (int row = 1; row < rowCount(); row++) {
        const QStandardItem &genre = *item(row);
        QVariantList stations;
        for (int i = 0; i < genre.rowCount(); i++)
            stations += genre.child(i)->data(StationRole);
        stored[genre.text()] =
            QVariantMap{{"children", stations}, {"stream", genre.text()}, {"format", ""}, {"bitrate", ""}};
    }
    UserDefaults::standard().setValue(OwnStations, stored);
}

void QMStreamDataSource::addStream(Station station) {
    QString genre = station["genre"].toString();
    if (genre.isEmpty())
        station["genre"] = genre = tr("No Genre");
    QStringList known = UserDefaults::standard().value(KnownGenres).toStringList();
    if (!known.contains(genre)) {
        known.push_back(genre);
        known.sort();
        UserDefaults::standard().setValue(KnownGenres, known);
    }
    const int row = rowOfGenre(genre);
    if (row == rowCount() || item(row)->text() != genre)
        insertRow(row, new QStandardItem(genre));
    int place = 0;
    while (place < item(row)->rowCount() && item(row)->child(place)->text() <= station["stream"].toString())
        place++;
    insert(*item(row), place, station);
    store();
}

void QMStreamDataSource::removeStream(const Station &station) {
    const QString name = station["genre"].toString();
    const int row = rowOfGenre(name);
    QStandardItem *genre = item(row);
    if (!genre || genre->text() != name)
        return;
    for (int i = genre->rowCount() - 1; i >= 0; i--)
        if (genre->child(i)->data(StationRole) == station)
            genre->removeRow(i);
    if (!genre->hasChildren()) {
        UserDefaults &defaults = UserDefaults::standard();
        if (!defaults.defaultValue(KnownGenres).toStringList().contains(name)) {
            QStringList known = defaults.value(KnownGenres).toStringList();
            known.removeAll(name);
            defaults.setValue(KnownGenres, known);
        }
        removeRow(row);
    }
    store();
}

// The tree

Station QMStreamDataSource::stationAt(const QModelIndex &index) const {
    return index.siblingAtColumn(0).data(StationRole).toMap();
}

bool QMStreamDataSource::isOwn(const QModelIndex &index) const {
    return !stationAt(index).isEmpty() && !index.parent().parent().isValid();
}

Qt::ItemFlags QMStreamDataSource::flags(const QModelIndex &index) const {
    const Qt::ItemFlags flags = QAbstractItemModel::flags(index); // those of items would allow editing
    return stationAt(index).isEmpty() ? flags : flags | Qt::ItemIsDragEnabled | Qt::ItemNeverHasChildren;
}

QMimeData *QMStreamDataSource::mimeData(const QModelIndexList &indexes) const {
    auto *data = new QMimeData;
    data->setData(DragType, platform::writePropertyList(stationAt(indexes.value(0))).value_or(QByteArray()));
    return data;
}

/// Searches names and addresses without regard to case. Genres aren't searched.
QModelIndex QMStreamDataSource::searchFor(const QString &text) const {
    const QModelIndex firstOwn = index(1 % rowCount(), 0);
    return text.isEmpty() ? QModelIndex()
                          : match(firstOwn, SearchedRole, text, 1,
                                  Qt::MatchContains | Qt::MatchRecursive | Qt::MatchWrap)
                                .value(0);
}
