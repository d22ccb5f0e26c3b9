#pragma once

#include "platform/system/Machine.h"

#include <chrono>

/// While this object exists, platform::microsecondsSinceBoot() advances only by calls of pass().
class StoppedClock {
public:
    StoppedClock() { platform::setMicrosecondsSinceBoot(platform::microsecondsSinceBoot()); }
    ~StoppedClock() { platform::setMicrosecondsSinceBoot(0); }
    void pass(std::chrono::microseconds time) const {
        platform::setMicrosecondsSinceBoot(platform::microsecondsSinceBoot() + time.count());
    }
};
