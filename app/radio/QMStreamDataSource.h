#pragma once

#include "app/radio/StationDirectory.h"

#include <QAbstractItemModel>

/// The stations of the public directory, and behind them the user's own ones: a tree with their genres. It
/// has thousands of rows, so nothing is made for those that nobody sees. The own ones are kept in the
/// settings.
class QMStreamDataSource : public QAbstractItemModel {
    Q_OBJECT
public:
    explicit QMStreamDataSource(QObject *parent = nullptr);

    /// Fetches it in the background, unless it is there or on its way. Where that fails, its row says so.
    void getDirectory();
    /// Why it isn't there, for the user.
    const QString &problem() const { return _problem; }

    /// Empty for a genre.
    Station stationAt(const QModelIndex &index) const;
    bool isOwn(const QModelIndex &index) const; ///< a station that the user may change
    /// The first station whose name or address has that in it, the own ones before the others.
    QModelIndex searchFor(const QString &text) const;

    /// Files an own station under its genre, which "QMStreamGenres" lists from then on.
    void addStream(Station station);
    /// Its genre goes with its last station, unless it is one of those that users begin with.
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
    const Genre *genreAt(const QModelIndex &index) const; ///< null: it is the directory, or a station

    Genres _directory, _own;
    bool _isGetting = false;
    QString _problem; ///< with the directory; empty: there is none
};
