#pragma once

#include "framework/controls/QMPaletteTable.h"

class ActionList;
class FavouriteList;

/// Shows a list of actions. A double click or Return applies an action. Actions can be copied and dragged.
/// Favourites can also be renamed, removed, sorted and pasted.
class ActionTable : public QMPaletteTable {
    Q_OBJECT
public:
    /// Creates a table. The hint is visible while the list is empty.
    ActionTable(ActionList *list, const QString &hint);

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

protected:
    void keyPressEvent(QKeyEvent *event) override;
    void mousePressEvent(QMouseEvent *event) override;

private:
    void performCurrent();
    void copy();
    void paste();
    void removeSelected();

    ActionList &_list;
    FavouriteList *const _favourites; ///< the same list if it has the favourites, or else null
};
