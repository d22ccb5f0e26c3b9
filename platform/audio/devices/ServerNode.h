#pragma once

#include "platform/audio/devices/ServerObject.h"

#include <span>
#include <vector>

namespace platform {

/// A device as the server sees it, or what a program plays.
class ServerNode : public ServerObject {
public:
    ServerNode(pw_registry *registry, uint32_t id, const spa_dict *properties, std::function<void()> changed);

    static bool isDevice(const spa_dict *properties);
    static bool isPlayer(const spa_dict *properties);
    bool canRunAt(int rate) const;
    void setVolumes(const std::vector<float> &volumes) const;

    const QString name;    ///< for programs: the same after a restart
    const uint64_t serial; ///< unlike the id, nobody else gets it later
    const uint32_t card;   ///< the hardware that it belongs to, if any
    const uint32_t client; ///< the program that it belongs to, if any
    const bool plays, records;
    const bool linksItself; ///< to devices, as programs for studios do; what its channels are is its secret
    QString description;
    uint32_t part = SPA_ID_INVALID; ///< of the card
    uint32_t entries = 0;           ///< channels that it has, listed already or not
    uint32_t exits = 0;
    int rate = 0;             ///< 0: it doesn't run
    int bits = 0;             ///< the same
    bool hasSurround = false; ///< more than two channels, however many the device has that plays them
    bool passesOn = true;     ///< the sound of others, for all that is known
    std::vector<float> volumes;

private:
    static bool isStudio(const spa_dict *properties);
    static void info(void *self, const pw_node_info *info);
    static void parameter(void *self, int, uint32_t id, uint32_t, uint32_t, const spa_pod *value);
    void addRates(uint32_t choice, std::span<const int32_t> rates);

    const std::function<void()> _changed;
    std::vector<std::pair<int, int>> _rates; ///< the lowest and the highest, for each of its formats
};

} // namespace platform
