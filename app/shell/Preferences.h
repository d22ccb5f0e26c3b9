#pragma once

namespace platform {
class UserDefaults;
}

/// Takes over the settings of the earlier edition, once. Call it before setupDefaults, because settings with
/// a value are left alone, and only those of the user should count.
void importOldPrefs(platform::UserDefaults &defaults, const platform::UserDefaults &earlier);

/// Deletes all settings if "QMTrashPrefs" demands it, and registers the defaults.
void setupDefaults(platform::UserDefaults &defaults);
