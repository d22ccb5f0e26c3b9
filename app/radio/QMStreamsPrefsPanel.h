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

/// Where the user finds stations, listens to them, and keeps those to record from.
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
    Station selectedStation() const; ///< of the list with a selection; empty: there is none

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
    QTimer *const _typing;                  ///< runs out when the user has stopped to
    QList<QPersistentModelIndex> _unfolded; ///< by the search
    bool _tellsOfFailure = true;            ///< of the directory: the first time, and when the user asks
};
