#pragma once

#include <QWidget>

class EffectRows;
class QMEffectsTableView;

/// A rack with what changes it: a button with the installed units, and one to remove what is selected.
class EffectList : public QWidget {
public:
    explicit EffectList(EffectRows *rows);

    QMEffectsTableView &table() const { return *_table; }

private:
    QMEffectsTableView *const _table;
};
