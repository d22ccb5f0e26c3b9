#pragma once

#include "platform/audio/devices/ServerObject.h"

#include <optional>
#include <vector>

namespace platform {

/// A place where sound enters or leaves a card, such as "Headphones".
struct CardPort {
    int32_t index;
    bool isInput;
    QString name;
    std::vector<int32_t> parts; ///< of the card that can use it
    std::vector<float> volumes; ///< while it is in use
    std::optional<bool> isPlugged;
};

/// Hardware, such as a sound card or a headset. Each of its parts is a device.
class ServerCard : public ServerObject {
public:
    ServerCard(pw_registry *registry, uint32_t id, const spa_dict *, std::function<void()> changed);

    QString maker, model, connection;

    /// Those between which a part can choose.
    std::vector<const CardPort *> ports(uint32_t part, bool isInput) const;
    /// The one that it uses; none where there is no choice.
    const CardPort *port(uint32_t part, bool isInput) const;

    /// Has a part use a port, with these volumes unless there are none.
    void use(const CardPort &port, uint32_t part, const std::vector<float> &volumes) const;

private:
    static void info(void *self, const pw_device_info *info);
    static void parameter(void *self, int, uint32_t id, uint32_t, uint32_t, const spa_pod *value);

    const std::function<void()> _changed;
    std::vector<CardPort> _ports, _used;
};

} // namespace platform
