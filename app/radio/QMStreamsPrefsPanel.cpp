#include "app/radio/QMStreamsPrefsPanel.h"

#include "app/radio/EditStationController.h"
#include "app/radio/FavoriteStreams.h"
#include "app/radio/QMStreamDataSource.h"
#include "app/radio/StationPlayer.h"
#include "framework/services/QMErrorPresenter.h"
#include "platform/base/Text.h"

#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>
#include <QShortcut>
#include <QTimer>
#include <QTreeView>

QMStreamsPrefsPanel::QMStreamsPrefsPanel() :
    QMBasicPrefsPanel("StreamsPrefPane"),
    _tree(findChild<QTreeView *>("stations")),
    _favorites(findChild<FavoriteStreams *>("favorites")),
    _stations(new QMStreamDataSource(this)),
    _player(new StationPlayer(findChild<QPushButton *>("play"), tr("Play"))),
    _typing(new QTimer(this)) {
    arrangeTree();
    connectLists();
    connectButtons();
    follow();
}

void QMStreamsPrefsPanel::didSelect() { _stations->getDirectory(); }
void QMStreamsPrefsPanel::didUnselect() { _player->stop(); }

void QMStreamsPrefsPanel::arrangeTree() {
    _tree->setModel(_stations);
    _tree->setFirstColumnSpanned(0, {}, true); // the directory's row tells why it can't be reached
    _tree->header()->setStretchLastSection(false);
    _tree->header()->setResizeContentsPrecision(0); // only measures visible rows, because there are thousands
    _tree->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    _tree->header()->setSectionResizeMode(0, QHeaderView::Stretch);
}

void QMStreamsPrefsPanel::connectLists() {
    // Only one of the lists can have a selection, so that it is clear what Play refers to.
    const auto connectSelection = [this](QAbstractItemView *list, QAbstractItemView *other) {
        connect(list->selectionModel(), &QItemSelectionModel::selectionChanged, this, [this, list, other] {
            if (list->selectionModel()->hasSelection())
                other->clearSelection();
            follow();
        });
        connect(list, &QAbstractItemView::activated, this, &QMStreamsPrefsPanel::playSelected);
    };
    connectSelection(_tree, _favorites);
    connectSelection(_favorites, _tree);
    connect(_stations, &QAbstractItemModel::rowsInserted, this, &QMStreamsPrefsPanel::follow);
    connect(_stations, &QAbstractItemModel::rowsRemoved, this, &QMStreamsPrefsPanel::follow);
    connect(_stations, &QMStreamDataSource::directoryFailed, this, [this] {
        if (isVisible() && std::exchange(_tellsOfFailure, false))
            QMErrorPresenter::showMessage(tr("The station directory cannot be reached"), _stations->problem(),
                                          window());
    });

    auto *search = findChild<QLineEdit *>("search");
    search->setClearButtonEnabled(true);
    _typing->setSingleShot(true);
    _typing->setInterval(300);
    connect(search, &QLineEdit::textEdited, _typing, qOverload<>(&QTimer::start));
    connect(_typing, &QTimer::timeout, this, [this, search] { showStream(search->text()); });
    connect(search, &QLineEdit::returnPressed, this, [this, search] {
        showStream(search->text());
        playSelected();
    });
}

void QMStreamsPrefsPanel::connectButtons() {
    const auto onClick = [this](const char *name, const auto &function) {
        connect(findChild<QPushButton *>(name), &QPushButton::clicked, this, function);
    };
    onClick("add", [this] { editStream({}); });
    onClick("edit", [this] { editStream(selectedStation()); });
    onClick("remove", [this] { removeStream(); });
    onClick("addToFavorites", [this] { _favorites->addStream(0, selectedStation()); });
    auto *remove = new QShortcut(_tree);
    remove->setKey(QKeySequence::Delete);
    remove->setContext(Qt::WidgetShortcut);
    connect(remove, &QShortcut::activated, this, &QMStreamsPrefsPanel::removeStream);
    connect(_player, &StationPlayer::playRequested, this, &QMStreamsPrefsPanel::playSelected);
    connect(_player, &StationPlayer::changed, this, &QMStreamsPrefsPanel::follow);
}

Station QMStreamsPrefsPanel::selectedStation() const {
    const QModelIndexList rows = _tree->selectionModel()->selectedRows();
    return rows.isEmpty() ? _favorites->stationAt(_favorites->selectedRows().value(0, -1))
                          : _stations->stationAt(rows.front());
}

/// Updates buttons and texts.
void QMStreamsPrefsPanel::follow() {
    const QModelIndexList rows = _tree->selectionModel()->selectedRows();
    const bool isOwn = !rows.isEmpty() && _stations->isOwn(rows.front());
    findChild<QPushButton *>("edit")->setEnabled(isOwn);
    findChild<QPushButton *>("remove")->setEnabled(isOwn || _favorites->selectionModel()->hasSelection());
    findChild<QPushButton *>("addToFavorites")->setEnabled(!rows.isEmpty() && !selectedStation().isEmpty());
    findChild<QPushButton *>("play")->setEnabled(_player->isPlaying() || !selectedStation().isEmpty() ||
                                                 isEmptyDirectorySelected());
    auto *state = findChild<QLabel *>("state");
    state->setText(_player->state());
    state->setToolTip(platform::asToolTip(_player->state()));
}

bool QMStreamsPrefsPanel::isEmptyDirectorySelected() const {
    const QModelIndex directory = _stations->index(0, 0);
    return _tree->selectionModel()->isSelected(directory) && _stations->rowCount(directory) == 0;
}

/// Plays the selected station. If the directory couldn't be fetched and is selected, tries again.
void QMStreamsPrefsPanel::playSelected() {
    if (isEmptyDirectorySelected()) {
        _tellsOfFailure = true;
        _stations->getDirectory();
    } else if (const Station station = selectedStation(); !station.isEmpty()) {
        _player->play(station);
    }
}

/// Opens the sheet for a station. An empty one is added as a new station.
void QMStreamsPrefsPanel::editStream(const Station &station) {
    _player->stop();
    auto *sheet = new EditStationController(station);
    sheet->runModalWithParent(window(), [this, self = QPointer<QWidget>(this), sheet, station](auto answer) {
        if (!self || answer != QMGenericModalController::OK)
            return;
        _stations->removeStream(station);
        _stations->addStream(sheet->station());
        showStream(sheet->station()["url"].toString());
    });
}

/// Removes the selected station of the user's own, or all selected favourites.
void QMStreamsPrefsPanel::removeStream() {
    const QModelIndexList rows = _tree->selectionModel()->selectedRows();
    if (rows.isEmpty())
        _favorites->removeSelected();
    else if (_stations->isOwn(rows.front()))
        _stations->removeStream(_stations->stationAt(rows.front()));
}

void QMStreamsPrefsPanel::foldFound() {
    for (const QPersistentModelIndex &genre : std::exchange(_unfolded, {}))
        _tree->collapse(genre);
}

/// Shows the first match. Genres that the user has opened stay open.
void QMStreamsPrefsPanel::showStream(const QString &text) {
    if (text.size() <= 1)
        foldFound();
    const QModelIndex station = _stations->searchFor(text);
    if (!station.isValid())
        return;
    foldFound();
    for (QModelIndex genre = station.parent(); genre.isValid(); genre = genre.parent()) {
        if (!_tree->isExpanded(genre))
            _unfolded.prepend(genre);
    }
    for (const QPersistentModelIndex &genre : _unfolded)
        _tree->expand(genre);
    _tree->setCurrentIndex(station);
    _tree->scrollTo(station);
}
