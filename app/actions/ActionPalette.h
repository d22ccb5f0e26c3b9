#pragma once

#include "app/shell/QMPaletteDelegate.h"

#include <QCoreApplication>

class ActionList;
class ActionTable;
class FavouriteList;
class QPushButton;

/// The palette with the last actions and the favourites, which do their work on the track in front. It also
/// repeats the last one, whether it is open or not.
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
    void showWhatCanBeDone();

    ActionList *_last;
    FavouriteList *_favourites;
    ActionTable *_lastTable;
    ActionTable *_favouritesTable;
    QPushButton *_addButton;
    QPushButton *_clearButton;
};
