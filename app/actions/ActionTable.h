#pragma once

#include "framework/controls/QMPaletteTable.h"

class ActionList;
class FavouriteList;

/// Shows a list of actions. A double click or Return does one, and they can be copied and dragged; favourites
/// can be renamed, removed, sorted and pasted, too.
class ActionTable : public QMPaletteTable {
    Q_OBJECT
public:
    /// The hint is shown while the list is empty.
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
    FavouriteList *const _favourites; ///< the same; null: it is the last actions
};
