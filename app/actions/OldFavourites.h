#pragma once

namespace platform {
class UserDefaults;
}

/// Adds the favourites of the earlier edition to those that are there, once. Of a name that is there, the
/// earlier one is left out.
void importOldFavourites(platform::UserDefaults &defaults, const platform::UserDefaults &earlier);
