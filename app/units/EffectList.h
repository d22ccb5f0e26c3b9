#pragma once

#include <QWidget>

class EffectRows;
class QMEffectsTableView;

/// A rack with the buttons that change it: one adds an installed unit, and the other removes the selected
/// ones. It passes the focus on to the effects, or to the button that adds one if there is none.
class EffectList : public QWidget {
public:
    explicit EffectList(EffectRows *rows);

    QMEffectsTableView &table() const { return *_table; }

private:
    QMEffectsTableView *const _table;
};
