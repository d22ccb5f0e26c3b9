#pragma once

#include "platform/system/Machine.h"

#include <chrono>

/// As long as it lives, the time of platform::microsecondsSinceBoot() passes only when the test says so.
class StoppedClock {
public:
    StoppedClock() { platform::setMicrosecondsSinceBoot(platform::microsecondsSinceBoot()); }
    ~StoppedClock() { platform::setMicrosecondsSinceBoot(0); }
    void pass(std::chrono::microseconds time) const {
        platform::setMicrosecondsSinceBoot(platform::microsecondsSinceBoot() + time.count());
    }
};
