#include "framework/model/Timeline.h"

#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"

#include <algorithm>

int64_t timelineLength(const std::vector<std::shared_ptr<QMTrack>> &tracks) {
    int64_t length = 0;
    for (const auto &track : tracks)
        if (track->sound()->length() > 0)
            length = std::max(length, track->offset() + track->sound()->length());
    return length;
}
