#pragma once

#include <QString>
#include <cstdint>

namespace platform {

/// Returns the number of cores that this process may use, at least 1. A core that runs two threads at a time
/// counts once.
int physicalCores();

/// Returns whether the editor runs in a sandbox that hides some of the user's files.
bool isSandboxed();

/// Returns a time that isn't affected by changes of the clock, and that stops while the machine sleeps.
int64_t microsecondsSinceBoot();
/// Replaces that time in tests, until it is called with 0.
void setMicrosecondsSinceBoot(int64_t time);

} // namespace platform
