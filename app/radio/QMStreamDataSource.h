#pragma once

#include "app/radio/StationDirectory.h"

#include <QAbstractItemModel>

/// A tree with the genres and stations of the public directory, followed by the user's own stations, which
/// are stored in the settings. It has thousands of rows, so data is only created for visible ones.
class QMStreamDataSource : public QAbstractItemModel {
    Q_OBJECT
public:
    explicit QMStreamDataSource(QObject *parent = nullptr);

    /// Fetches the directory in the background, unless it has already been fetched or requested. If that
    /// fails, its row says so.
    void getDirectory();
    /// Returns a text for the user that tells why there is no directory.
    const QString &problem() const { return _problem; }

    /// Returns a station, or an empty one for the row of a genre.
    Station stationAt(const QModelIndex &index) const;
    bool isOwn(const QModelIndex &index) const; ///< whether it is a station that the user can change
    /// Returns the first station with this text in its name or address. The user's own stations are searched
    /// first.
    QModelIndex searchFor(const QString &text) const;

    /// Adds one of the user's stations to its genre. New genres are also added to "QMStreamGenres".
    void addStream(Station station);
    /// Removes one of the user's stations. If it was the last one of its genre, the genre is removed as well,
    /// except the original ones.
    void removeStream(const Station &station);

    int rowCount(const QModelIndex &parent = {}) const override;
    int columnCount(const QModelIndex & = {}) const override { return 3; }
    QModelIndex index(int row, int column, const QModelIndex &parent = {}) const override;
    QModelIndex parent(const QModelIndex &index) const override;
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;
    QStringList mimeTypes() const override;
    QMimeData *mimeData(const QModelIndexList &indexes) const override;

    static constexpr const char *DragType = "application/x-velmora-station";

Q_SIGNALS:
    void directoryFailed();

private:
    void takeDirectory(const platform::Result<Genres> &genres);
    void setOwn(Genres genres);
    const Genre *genreAt(const QModelIndex &index) const; ///< null for the directory and for stations

    Genres _directory, _own;
    bool _isGetting = false;
    QString _problem; ///< why the directory is missing; empty if it isn't
};
