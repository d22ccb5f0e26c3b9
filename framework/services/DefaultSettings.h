#pragma once

namespace platform {
class UserDefaults;
}

/// Registers what holds where the user has set nothing. Comes before anything that reads settings; code gives
/// no second default.
void registerDefaultSettings(platform::UserDefaults &defaults);
