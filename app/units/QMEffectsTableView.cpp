#include "app/units/QMEffectsTableView.h"

#include "app/units/EffectRows.h"
#include "app/units/UnitMenu.h"
#include "framework/sources/QMEffectUnit.h"
#include "platform/audio/units/InstalledUnits.h"

#include <QHeaderView>
#include <QKeyEvent>
#include <QStyledItemDelegate>
#include <algorithm>

namespace {

/// Draws effects that aren't installed as disabled. They can still be moved and removed.
class Delegate : public QStyledItemDelegate {
public:
    Delegate(EffectRows &rows, QObject *parent) : QStyledItemDelegate(parent), _rows(rows) {}

protected:
    void initStyleOption(QStyleOptionViewItem *option, const QModelIndex &index) const override {
        QStyledItemDelegate::initStyleOption(option, index);
        if (!_rows.effects()[size_t(index.row())]->isInstalled())
            option->state.setFlag(QStyle::State_Enabled, false);
    }

private:
    EffectRows &_rows;
};

} // namespace

QMEffectsTableView::QMEffectsTableView(EffectRows *rows) : _rows(*rows) {
    setModel(rows);
    platform::Notifications::observe(this, platform::InstalledUnits::Changed, nullptr,
                                     &QMEffectsTableView::unitsKnown);
    setItemDelegate(new Delegate(_rows, this));
    setHint(hintWithoutEffects());
    setAccessibleName(tr("Effects"));
    horizontalHeader()->hide();
    horizontalHeader()->setSectionResizeMode(QHeaderView::Stretch);
    setSelectionMode(ExtendedSelection);
    setDragDropMode(DragDrop);
    setDefaultDropAction(Qt::MoveAction);
    setDragDropOverwriteMode(false);
    connect(rows, &EffectRows::arrived, this, &QMTableView::selectRows);
    connect(this, &QMTableView::deleteRequested, this, &QMEffectsTableView::removeSelected);
    connect(this, &QTableView::doubleClicked, this, &QMEffectsTableView::editRequested);
}

QList<int> QMEffectsTableView::selectedRows() const {
    QList<int> selected;
    for (const QModelIndex &index : selectionModel()->selectedRows())
        selected += index.row();
    std::ranges::sort(selected);
    return selected;
}

void QMEffectsTableView::removeSelected() {
    const QList<int> selected = selectedRows();
    if (selected.isEmpty())
        return;
    _rows.remove(selected);
    if (const int left = _rows.rowCount())
        selectRows(std::min(selected.first(), left - 1), 1);
}

/// Handles keys. Alt with an arrow key moves the selected effects.
void QMEffectsTableView::keyPressEvent(QKeyEvent *event) {
    const QList<int> selected = selectedRows();
    const int key = event->key();
    const bool isReturn = key == Qt::Key_Return || key == Qt::Key_Enter;
    if (selected.isEmpty() || (event->modifiers() != Qt::AltModifier && !isReturn))
        return QMPaletteTable::keyPressEvent(event);
    if (isReturn)
        Q_EMIT editRequested();
    else if (key == Qt::Key_Up)
        _rows.move(selected, selected.first() - 1);
    else if (key == Qt::Key_Down)
        _rows.move(selected, selected.last() + 2);
    else
        QMPaletteTable::keyPressEvent(event);
}

#include "moc_QMEffectsTableView.cpp"
