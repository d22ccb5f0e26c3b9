#pragma once

#include <QString>
#include <cstdint>

namespace platform {

/// Cores that this process may use, each once even if it runs two threads at a time. At least 1.
int physicalCores();

/// Whether the editor runs in a sandbox that lets it see only some of the user's files.
bool isSandboxed();

/// Goes on evenly whatever happens to the clock, and stands still while the machine sleeps.
int64_t microsecondsSinceBoot();
/// Lets a test say what time that is, until it hands over 0.
void setMicrosecondsSinceBoot(int64_t time);

} // namespace platform
