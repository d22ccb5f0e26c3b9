#pragma once

#include <QWidget>

class EffectRows;
class QMEffectsTableView;

/// A rack with the buttons that change it: one adds an installed unit, and the other removes the selected
/// ones.
class EffectList : public QWidget {
public:
    explicit EffectList(EffectRows *rows);

    QMEffectsTableView &table() const { return *_table; }

private:
    QMEffectsTableView *const _table;
};
