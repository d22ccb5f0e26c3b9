/*
 * Merges the favourites of two sets of defaults by name, keeping the current ones first, and
 * stores a version number so that later calls return at once.
 */
#include "app/actions/OldFavourites.h"

#include "framework/effects/QMActionController.h"
#include "platform/system/UserDefaults.h"

#include <QSet>

using platform::UserDefaults;

static constexpr auto FavouritesKey = QMActionController::FavouritesKey;
static constexpr const char *VersionKey = "QMImportedV2Actions";
static constexpr int Version = 2;

static QString nameOf(const QVariant &favourite) { return favourite.toMap()["name"].toString(); }

void importOldFavourites(UserDefaults &defaults, const UserDefaults &earlier) {
    if (defaults.integer(VersionKey) >= Version)
        return;
    QVariantList favourites = defaults.value(FavouritesKey).toList();
    QSet<QString> names;
    for (const QVariant &favourite : favourites)
        names.insert(nameOf(favourite));
    // The set holds only the current names, so earlier favourites that share a name among
    // themselves are all added.
    for (const QVariant &favourite : earlier.value(FavouritesKey).toList())
        if (!names.contains(nameOf(favourite)))
            favourites.append(favourite);
    if (!favourites.isEmpty())
        defaults.setValue(FavouritesKey, favourites);
    // Stored even if nothing was found, so that the import isn't tried again.
    defaults.setValue(VersionKey, Version);
}
