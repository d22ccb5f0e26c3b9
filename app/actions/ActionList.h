#pragma once

#include "framework/effects/QMActionController.h"

#include <QAbstractListModel>

class QMimeData;

/// The last actions, the newest at the end, as rows that can be copied and dragged to others. It follows the
/// controller.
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
    /// Rows are new, or at a new place. They are the ones to be selected.
    void arrived(int first, int count);

protected:
    virtual QString title() const { return tr("Recent"); }
    virtual void follow();                             ///< shows what the controller has by now
    bool show(const QList<QMRecordedAction> &actions); ///< no: they are the same

private:
    QList<QMRecordedAction> _actions; ///< as views know them
};

/// The favourites, which the user puts in order, renames and removes, and others can be dropped among.
class FavouriteList : public ActionList {
    Q_OBJECT
public:
    explicit FavouriteList(QObject *parent);

    /// At the end, unless one is there that does the same. Either has arrived.
    void add(const QMRecordedAction &action);
    /// Leaves out what nobody can do. Beyond the end: at the end.
    void insert(qsizetype row, const QList<QMRecordedAction> &actions);
    /// Does the same with what was copied.
    bool paste(const QMimeData &data, qsizetype row);
    static bool canPaste(const QMimeData *data);

    bool setData(const QModelIndex &index, const QVariant &value, int role = Qt::EditRole) override;
    bool removeRows(int row, int count, const QModelIndex &parent = {}) override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;
    Qt::DropActions supportedDropActions() const override { return Qt::CopyAction | Qt::MoveAction; }
    Qt::DropActions supportedDragActions() const override { return Qt::CopyAction | Qt::MoveAction; }
    /// A move is one of rows of this list.
    bool dropMimeData(const QMimeData *data, Qt::DropAction action, int row, int column,
                      const QModelIndex &parent) override;

protected:
    QString title() const override { return tr("Favorites"); }
    void follow() override;

private:
    bool move(const QVariantList &rows, qsizetype to);
    void insertInto(QList<QMRecordedAction> others, qsizetype row, const QList<QMRecordedAction> &actions);
};
