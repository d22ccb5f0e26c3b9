#pragma once

#include "platform/audio/devices/ServerObject.h"

#include <optional>
#include <vector>

namespace platform {

/// A connector or loudspeaker of a card, such as "Headphones".
struct CardPort {
    int32_t index;
    bool isInput;
    QString name;
    std::vector<int32_t> parts; ///< the parts of the card that can use this port
    std::vector<float> volumes; ///< known only while the port is in use
    std::optional<bool> isPlugged;
};

/// A piece of hardware, such as a sound card or a headset. Each of its parts is a device.
class ServerCard : public ServerObject {
public:
    ServerCard(pw_registry *registry, uint32_t id, const spa_dict *, std::function<void()> changed);

    QString maker, model, connection;

    /// Returns the ports that a part can choose from.
    std::vector<const CardPort *> ports(uint32_t part, bool isInput) const;
    /// Returns the port that a part uses, or null if it has no choice.
    const CardPort *port(uint32_t part, bool isInput) const;

    /// Makes a part use a port, and sets these volumes unless the list is empty.
    void use(const CardPort &port, uint32_t part, const std::vector<float> &volumes) const;

private:
    static void info(void *self, const pw_device_info *info);
    static void parameter(void *self, int, uint32_t id, uint32_t, uint32_t, const spa_pod *value);

    const std::function<void()> _changed;
    std::vector<CardPort> _ports, _used;
};

} // namespace platform
