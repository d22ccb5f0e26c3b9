#include "app/radio/QMStreamDataSource.h"

#include "platform/base/PropertyList.h"
#include "platform/base/Text.h"
#include "platform/desktop/Appearance.h"
#include "platform/events/Threads.h"
#include "platform/system/UserDefaults.h"

#include <QColor>
#include <QMimeData>
#include <QPointer>
#include <algorithm>

using platform::UserDefaults;

// The top rows are the directory and the user's own genres. The identifier of an index tells its parent: 0 is
// the top, 1 the directory, and n + 2 the user's genre n. Genres of the directory use the upper half of the
// numbers.

static constexpr quintptr Top = 0, InDirectory = 1, InOwnGenre = 2, InDirectoryGenre = quintptr(1) << 31;

static const char OwnStations[] = "QMPersonalStations", KnownGenres[] = "QMStreamGenres";

static Genres storedStations() {
    Genres genres;
    const QVariantMap stored = UserDefaults::standard().value(OwnStations).toMap();
    for (auto genre = stored.begin(); genre != stored.end(); ++genre) {
        genres.push_back({genre.key(), {}});
        for (const QVariant &station : genre->toMap()["children"].toList())
            genres.back().stations.push_back(station.toMap());
    }
    return genres;
}

static void store(const Genres &genres) {
    QVariantMap stored;
    for (const Genre &genre : genres) {
        const QVariantList stations(genre.stations.begin(), genre.stations.end());
        stored[genre.name] =
            QVariantMap{{"children", stations}, {"stream", genre.name}, {"format", ""}, {"bitrate", ""}};
    }
    UserDefaults::standard().setValue(OwnStations, stored);
}

QMStreamDataSource::QMStreamDataSource(QObject *parent) :
    QAbstractItemModel(parent), _own(storedStations()) {}

void QMStreamDataSource::getDirectory() {
    if (_isGetting || !_directory.empty())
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
    Q_EMIT dataChanged(index(0, 0), index(0, 0));
    if (!genres) {
        Q_EMIT directoryFailed();
        return;
    }
    beginInsertRows(index(0, 0), 0, int(genres->size()) - 1);
    _directory = *genres;
    endInsertRows();
}

// The user's own stations

void QMStreamDataSource::setOwn(Genres genres) {
    beginResetModel();
    _own = std::move(genres);
    endResetModel();
    store(_own);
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
    Genres genres = _own;
    auto place = std::ranges::lower_bound(genres, genre, {}, &Genre::name);
    if (place == genres.end() || place->name != genre)
        place = genres.insert(place, {genre, {}});
    place->stations.insert(std::ranges::upper_bound(place->stations, station, isListedBefore), station);
    setOwn(std::move(genres));
}

void QMStreamDataSource::removeStream(const Station &station) {
    Genres genres = _own;
    const auto genre = std::ranges::find(genres, station["genre"].toString(), &Genre::name);
    if (genre == genres.end() || std::erase(genre->stations, station) == 0)
        return;
    if (genre->stations.empty()) {
        UserDefaults &defaults = UserDefaults::standard();
        if (!defaults.defaultValue(KnownGenres).toStringList().contains(genre->name)) {
            QStringList known = defaults.value(KnownGenres).toStringList();
            known.removeAll(genre->name);
            defaults.setValue(KnownGenres, known);
        }
        genres.erase(genre);
    }
    setOwn(std::move(genres));
}

// The tree

const Genre *QMStreamDataSource::genreAt(const QModelIndex &index) const {
    if (index.isValid() && index.internalId() == Top && index.row() > 0)
        return &_own[size_t(index.row() - 1)];
    return index.internalId() == InDirectory ? &_directory[size_t(index.row())] : nullptr;
}

Station QMStreamDataSource::stationAt(const QModelIndex &index) const {
    if (!index.isValid() || index.internalId() < InOwnGenre)
        return {};
    return genreAt(index.parent())->stations[size_t(index.row())];
}

bool QMStreamDataSource::isOwn(const QModelIndex &index) const {
    return index.isValid() && index.internalId() >= InOwnGenre && index.internalId() < InDirectoryGenre;
}

int QMStreamDataSource::rowCount(const QModelIndex &parent) const {
    if (parent.column() > 0)
        return 0;
    if (!parent.isValid())
        return int(_own.size()) + 1;
    if (parent.internalId() == Top && parent.row() == 0)
        return int(_directory.size());
    const Genre *genre = genreAt(parent);
    return genre ? int(genre->stations.size()) : 0;
}

QModelIndex QMStreamDataSource::index(int row, int column, const QModelIndex &parent) const {
    if (row < 0 || row >= rowCount(parent))
        return {};
    quintptr id = Top;
    if (parent.isValid() && parent.internalId() == Top)
        id = parent.row() == 0 ? InDirectory : InOwnGenre + quintptr(parent.row() - 1);
    else if (parent.isValid())
        id = InDirectoryGenre + quintptr(parent.row());
    return createIndex(row, column, id);
}

QModelIndex QMStreamDataSource::parent(const QModelIndex &index) const {
    const quintptr id = index.internalId();
    if (!index.isValid() || id == Top)
        return {};
    if (id >= InDirectoryGenre)
        return createIndex(int(id - InDirectoryGenre), 0, InDirectory);
    return createIndex(id == InDirectory ? 0 : int(id - InOwnGenre) + 1, 0, Top);
}

QVariant QMStreamDataSource::data(const QModelIndex &index, int role) const {
    static const QString keys[] = {"stream", "format", "bitrate"};
    if (!index.isValid() ||
        (role != Qt::DisplayRole && role != Qt::ToolTipRole && role != Qt::ForegroundRole))
        return {};
    const Station station = stationAt(index);
    const Genre *genre = station.isEmpty() ? genreAt(index) : nullptr;
    const bool isDirectory = station.isEmpty() && !genre;
    if (role == Qt::ForegroundRole)
        return isDirectory ? QColor(platform::Appearance::shared().isDark() ? Qt::cyan : Qt::blue)
                           : QVariant();
    if (role == Qt::ToolTipRole)
        return platform::asToolTip(isDirectory ? _problem : station["stream"].toString());
    if (!station.isEmpty())
        return station[keys[index.column()]];
    if (index.column() > 0)
        return {};
    return genre                ? genre->name
           : _problem.isEmpty() ? tr("Icecast Directory")
                                : tr("The station directory cannot be reached");
}

QVariant QMStreamDataSource::headerData(int section, Qt::Orientation, int role) const {
    const QString titles[] = {tr("Station"), tr("Format"), tr("Rate")};
    return role == Qt::DisplayRole ? titles[section] : QVariant();
}

Qt::ItemFlags QMStreamDataSource::flags(const QModelIndex &index) const {
    const Qt::ItemFlags flags = QAbstractItemModel::flags(index);
    return stationAt(index).isEmpty() ? flags : flags | Qt::ItemIsDragEnabled | Qt::ItemNeverHasChildren;
}

QStringList QMStreamDataSource::mimeTypes() const { return {DragType}; }

QMimeData *QMStreamDataSource::mimeData(const QModelIndexList &indexes) const {
    auto *data = new QMimeData;
    data->setData(DragType, platform::writePropertyList(stationAt(indexes.value(0))).value_or(QByteArray()));
    return data;
}

/// Searches names and addresses without regard to case. Genres aren't searched.
QModelIndex QMStreamDataSource::searchFor(const QString &text) const {
    if (text.isEmpty())
        return {};
    const auto found = [&](const QModelIndex &parent, const Genre &genre) {
        const auto matches = [&](const Station &station) {
            return station["stream"].toString().contains(text, Qt::CaseInsensitive) ||
                   station["url"].toString().contains(text, Qt::CaseInsensitive);
        };
        const auto station = std::ranges::find_if(genre.stations, matches);
        return station == genre.stations.end() ? QModelIndex()
                                               : index(int(station - genre.stations.begin()), 0, parent);
    };
    for (size_t i = 0; i < _own.size(); i++)
        if (const QModelIndex station = found(index(int(i) + 1, 0), _own[i]); station.isValid())
            return station;
    for (size_t i = 0; i < _directory.size(); i++)
        if (const QModelIndex station = found(index(int(i), 0, index(0, 0)), _directory[i]);
            station.isValid())
            return station;
    return {};
}
#include "moc_QMStreamDataSource.cpp"
