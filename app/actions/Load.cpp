/*
 * Imports the earlier favourites before the palette creates its lists, then adds the palette to
 * the menu and makes it the delegate for "lastAction:".
 */
#include "app/actions/ActionPalette.h"
#include "app/actions/OldFavourites.h"
#include "app/shell/QMVelmoraApplication.h"
#include "platform/system/UserDefaults.h"

using platform::UserDefaults;

void loadActions() {
    importOldFavourites(UserDefaults::standard(), UserDefaults("com.Quillmarsh.VelmoraPro"));
    static auto *palette = new ActionPalette; // exists as long as the program runs
    palette->addToMenu();
    QMVelmoraApplication::sharedInstance().delegate("lastAction:", palette);
}
