#pragma once

#include "app/radio/StationDirectory.h"

#include <QStandardItemModel>

/// A tree with the genres and stations of the public directory, followed by the user's own stations, which
/// are stored in the settings.
class QMStreamDataSource : public QStandardItemModel {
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

    Qt::ItemFlags flags(const QModelIndex &index) const override;
    /// Stations stay here when they are dragged to the favourites.
    Qt::DropActions supportedDragActions() const override { return Qt::CopyAction; }
    QStringList mimeTypes() const override { return {DragType}; }
    QMimeData *mimeData(const QModelIndexList &indexes) const override;

    static constexpr const char *DragType = "application/x-velmora-station";

Q_SIGNALS:
    void directoryFailed();

private:
    void takeDirectory(const platform::Result<Genres> &genres);
    /// Returns the row of one of the user's genres, or else the row where it belongs.
    int rowOfGenre(const QString &name) const;
    void store() const;

    bool _isGetting = false;
    QString _problem; ///< why the directory is missing; empty if it isn't
};
