#pragma once

namespace platform {
class UserDefaults;
}

/// Adds the favourites of the earlier edition to the current ones, once. Those whose name exists already are
/// left out.
void importOldFavourites(platform::UserDefaults &defaults, const platform::UserDefaults &earlier);
