#pragma once

#include "app/shell/QMPaletteDelegate.h"

#include <QCoreApplication>

class ActionList;
class ActionTable;
class FavouriteList;
class QPushButton;

/// The palette with the latest actions and the favourites, which are applied to the track in front. It also
/// has the command that repeats the last action, even while the palette is closed.
class ActionPalette : public QMPaletteDelegate {
    Q_DECLARE_TR_FUNCTIONS(ActionPalette)
public:
    ActionPalette();

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;

private:
    QWidget *upperPane();
    void lastAction();
    void addFavourite();
    void updateButtons();

    ActionList *_last;
    FavouriteList *_favourites;
    ActionTable *_lastTable;
    ActionTable *_favouritesTable;
    QPushButton *_addButton;
    QPushButton *_clearButton;
};
