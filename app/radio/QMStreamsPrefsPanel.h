#pragma once

#include "app/preferences/QMBasicPrefsPanel.h"
#include "app/radio/StationDirectory.h"

#include <QCoreApplication>
#include <QPersistentModelIndex>

class FavoriteStreams;
class QLabel;
class QMStreamDataSource;
class QTimer;
class QTreeView;
class StationPlayer;

/// The panel in which the user finds stations, plays them, and collects favourites for recording.
class QMStreamsPrefsPanel : public QMBasicPrefsPanel {
    Q_DECLARE_TR_FUNCTIONS(QMStreamsPrefsPanel)
public:
    QMStreamsPrefsPanel();
    void didSelect() override;
    void didUnselect() override;
    QSize sizeHint() const override { return {620, 400}; }

private:
    void arrangeTree();
    void connectLists();
    void connectButtons();
    void follow();
    Station selectedStation() const; ///< from the list that has a selection; empty if there is none

    bool isEmptyDirectorySelected() const;
    void playSelected();
    void editStream(const Station &station);
    void removeStream();
    void showStream(const QString &text);
    void foldFound();

    QTreeView *const _tree;
    FavoriteStreams *const _favorites;
    QMStreamDataSource *const _stations;
    StationPlayer *const _player;
    QTimer *const _typing;                  ///< runs out when the user has stopped typing
    QList<QPersistentModelIndex> _unfolded; ///< the genres that the search has opened
    /// Whether to report a failure to get the directory: only the first time, and when the user asks for it.
    bool _tellsOfFailure = true;
};
