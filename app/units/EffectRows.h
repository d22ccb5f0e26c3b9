#pragma once

#include "app/units/Effects.h"

#include <QAbstractTableModel>

/// The effects of a rack, as a table shows them: in the order in which the sound passes them. They can be
/// dragged to another place, and copies of them to another rack.
class EffectRows : public QAbstractTableModel {
    Q_OBJECT
public:
    /// Those of a track can be switched off one by one.
    explicit EffectRows(bool canBypass, QObject *parent = nullptr) :
        QAbstractTableModel(parent), _canBypass(canBypass) {}

    const Effects &effects() const { return _effects; }
    void setEffects(const Effects &effects);

    void insert(int row, const Effects &effects);
    void remove(const QList<int> &rows);
    /// They keep their order, and come to lie above the row.
    void move(const QList<int> &rows, int row);

    int rowCount(const QModelIndex &parent = {}) const override {
        return parent.isValid() ? 0 : int(_effects.size());
    }
    int columnCount(const QModelIndex & = {}) const override { return 1; }
    QVariant data(const QModelIndex &index, int role) const override;
    bool setData(const QModelIndex &index, const QVariant &value, int role) override;
    Qt::ItemFlags flags(const QModelIndex &index) const override;

    Qt::DropActions supportedDropActions() const override { return Qt::MoveAction | Qt::CopyAction; }
    QStringList mimeTypes() const override;
    QMimeData *mimeData(const QModelIndexList &indexes) const override;
    /// A move is one within this rack.
    bool dropMimeData(const QMimeData *data, Qt::DropAction action, int row, int column,
                      const QModelIndex &parent) override;

Q_SIGNALS:
    /// Here lie those that were added or moved.
    void arrived(int first, int count);

protected:
    /// The user wants this rack. Unless told, it is one at once.
    virtual void change(const Effects &effects, const QString & /*undoName*/) { setEffects(effects); }
    virtual void setBypass(const std::shared_ptr<QMEffectUnit> & /*effect*/, bool /*bypass*/) {}

private:
    const bool _canBypass;
    Effects _effects;
};
