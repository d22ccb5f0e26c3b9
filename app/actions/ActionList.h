#pragma once

#include "framework/effects/QMActionController.h"

#include <QAbstractListModel>

class QMimeData;

/// The latest actions, with the newest one at the end. They can be copied and dragged to other lists. The
/// list follows the QMActionController.
class ActionList : public QAbstractListModel {
    Q_OBJECT
public:
    explicit ActionList(QObject *parent);

    const QList<QMRecordedAction> &actions() const { return _actions; }

    int rowCount(const QModelIndex &parent = {}) const override;
    QVariant data(const QModelIndex &index, int role = Qt::DisplayRole) const override;
    QVariant headerData(int section, Qt::Orientation orientation, int role) const override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;
    QStringList mimeTypes() const override;
    QMimeData *mimeData(const QModelIndexList &indexes) const override;
    Qt::DropActions supportedDropActions() const override { return {}; }
    Qt::DropActions supportedDragActions() const override { return Qt::CopyAction; }

Q_SIGNALS:
    /// Emitted when rows have been added or moved, so that views can select them.
    void arrived(int first, int count);

protected:
    virtual QString title() const { return tr("Recent"); }
    virtual void follow();                             ///< shows the controller's current actions
    bool show(const QList<QMRecordedAction> &actions); ///< returns false if nothing has changed

private:
    QList<QMRecordedAction> _actions; ///< the actions that views currently know
};

/// The favourites. The user can sort, rename and remove them, and drop other actions between them.
class FavouriteList : public ActionList {
    Q_OBJECT
public:
    explicit FavouriteList(QObject *parent);

    /// Adds an action at the end, unless there is one that does the same. Emits arrived() in both cases.
    void add(const QMRecordedAction &action);
    /// Inserts actions, except unknown ones. A row beyond the end stands for the end.
    void insert(qsizetype row, const QList<QMRecordedAction> &actions);
    /// Inserts copied actions. Returns false if the data has none.
    bool paste(const QMimeData &data, qsizetype row);
    static bool canPaste(const QMimeData *data);

    bool setData(const QModelIndex &index, const QVariant &value, int role = Qt::EditRole) override;
    bool removeRows(int row, int count, const QModelIndex &parent = {}) override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;
    Qt::DropActions supportedDropActions() const override { return Qt::CopyAction | Qt::MoveAction; }
    Qt::DropActions supportedDragActions() const override { return Qt::CopyAction | Qt::MoveAction; }
    /// Dragging within the list moves rows.
    bool dropMimeData(const QMimeData *data, Qt::DropAction action, int row, int column,
                      const QModelIndex &parent) override;

protected:
    QString title() const override { return tr("Favorites"); }
    void follow() override;

private:
    bool move(const QVariantList &rows, qsizetype to);
    void insertInto(QList<QMRecordedAction> others, qsizetype row, const QList<QMRecordedAction> &actions);
};
