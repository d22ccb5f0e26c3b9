#pragma once

namespace platform {
class UserDefaults;
}

/// Registers the defaults of all settings. Call this before anything reads settings. No other code has
/// defaults for them.
void registerDefaultSettings(platform::UserDefaults &defaults);
