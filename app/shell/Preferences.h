#pragma once

namespace platform {
class UserDefaults;
}

/// Takes over the settings of the earlier edition, once. Comes before setupDefaults, since only what the user
/// has set counts as there already.
void importOldPrefs(platform::UserDefaults &defaults, const platform::UserDefaults &earlier);

/// Forgets all settings if "QMTrashPrefs" asks for that, and registers what holds where nothing is set.
void setupDefaults(platform::UserDefaults &defaults);
