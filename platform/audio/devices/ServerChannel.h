#pragma once

#include "platform/audio/devices/ServerObject.h"

#include <cmath>

namespace platform {

/// The delay between the server and the ear or the microphone: the sum of the three fields.
struct SoundDelay {
    float turns = 0;
    int32_t rest = 0; ///< in frames
    int64_t nanoseconds = 0;

    int64_t frames(double turnLength, double rate) const {
        return std::llround(turns * turnLength + rest + double(nanoseconds) * 1e-9 * rate);
    }
    auto operator<=>(const SoundDelay &) const = default;
};

/// The point at which the sound of one channel enters or leaves a node.
class ServerChannel : public ServerObject {
public:
    ServerChannel(pw_registry *registry, uint32_t id, const spa_dict *properties,
                  std::function<void()> changed);

    const uint32_t node;
    const bool isEntry;
    const uint32_t number; ///< the index among the channels of the node
    const QString name;
    SoundDelay delay;

private:
    static void info(void *self, const pw_port_info *info);
    static void parameter(void *self, int, uint32_t id, uint32_t, uint32_t, const spa_pod *value);

    const std::function<void()> _changed;
};

} // namespace platform
