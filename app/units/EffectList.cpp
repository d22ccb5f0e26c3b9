/*
 * Puts a table of effects above the buttons that add and remove them. The buttons change the rack
 * through the model and the table, and the signals of the model and its selection come back to
 * update the Remove button and the focus.
 */
#include "app/units/EffectList.h"

#include "app/units/EffectRows.h"
#include "app/units/QMAUWrapper.h"
#include "app/units/QMEffectsTableView.h"
#include "app/units/UnitMenu.h"

#include <QBoxLayout>
#include <QMenu>
#include <QPushButton>

EffectList::EffectList(EffectRows *rows) : _table(new QMEffectsTableView(rows)) {
    auto *add = new QPushButton("+"), *remove = new QPushButton(tr("Remove"));
    add->setAccessibleName(tr("Add Effect"));
    add->setToolTip(add->accessibleName());
    add->setMenu(new QMenu(add));
    add->setFixedWidth(48);
    // The unit is copied into the inner lambda, because the reference may not outlive this call.
    // Inserting at rowCount() appends the effect to the rack.
    showUnits(add->menu(), [rows](QMenu &menu, const QString &title, const QMAudioUnitsHolder &unit) {
        menu.addAction(title, rows, [rows, unit] {
            rows->insert(rows->rowCount(), {std::make_shared<QMAUWrapper>(unit)});
        });
    });
    connect(remove, &QPushButton::clicked, _table, &QMEffectsTableView::removeSelected);
    const auto showSelection = [this, remove] {
        remove->setEnabled(_table->selectionModel()->hasSelection());
    };
    connect(_table->selectionModel(), &QItemSelectionModel::selectionChanged, this, showSelection);
    // A selection model clears itself without selectionChanged when its model is reset, so the
    // button has to follow the reset as well.
    connect(rows, &QAbstractItemModel::modelReset, this, showSelection);
    showSelection();
    const auto chooseEntry = [this, rows, add] {
        setFocusProxy(rows->rowCount() > 0 ? static_cast<QWidget *>(_table) : add);
    };
    connect(rows, &QAbstractItemModel::modelReset, this, chooseEntry);
    // Rows that are already filled emit no reset, so the first choice is made here.
    chooseEntry();

    auto *buttons = new QHBoxLayout;
    buttons->addWidget(add);
    buttons->addWidget(remove);
    buttons->addStretch();
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins({});
    column->setSpacing(4);
    column->addWidget(_table, 1);
    column->addLayout(buttons);
}
