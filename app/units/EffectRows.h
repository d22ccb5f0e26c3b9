#pragma once

#include "app/units/Effects.h"

#include <QAbstractTableModel>

/// The effects of a rack as rows of a table, in the order in which they process the sound. They can be
/// dragged to another place in the rack, or copied to another rack.
class EffectRows : public QAbstractTableModel {
    Q_OBJECT
public:
    /// Creates the rows. Only effects of a track can be switched off one by one.
    explicit EffectRows(bool canBypass, QObject *parent = nullptr) :
        QAbstractTableModel(parent), _canBypass(canBypass) {}

    const Effects &effects() const { return _effects; }
    void setEffects(const Effects &effects);

    void insert(int row, const Effects &effects);
    void remove(const QList<int> &rows);
    /// Moves effects above a row. They keep their order.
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
    /// Drops effects. Dragging within the same rack is a move.
    bool dropMimeData(const QMimeData *data, Qt::DropAction action, int row, int column,
                      const QModelIndex &parent) override;

Q_SIGNALS:
    /// Emitted when effects have been added or moved to these rows.
    void arrived(int first, int count);

protected:
    /// Called when the user changes the rack. By default, the change takes effect at once.
    virtual void change(const Effects &effects, const QString & /*undoName*/) { setEffects(effects); }
    virtual void setBypass(const std::shared_ptr<QMEffectUnit> & /*effect*/, bool /*bypass*/) {}

private:
    const bool _canBypass;
    Effects _effects;
};
