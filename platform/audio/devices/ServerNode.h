#pragma once

#include "platform/audio/devices/ServerObject.h"

#include <span>
#include <vector>

namespace platform {

/// A device in the sound server, or the sound that a program plays.
class ServerNode : public ServerObject {
public:
    ServerNode(pw_registry *registry, uint32_t id, const spa_dict *properties, std::function<void()> changed);

    static bool isDevice(const spa_dict *properties);
    static bool isPlayer(const spa_dict *properties);
    bool canRunAt(int rate) const;
    void setVolumes(const std::vector<float> &volumes) const;

    const QString name;    ///< a program's name is the same after a restart
    const uint64_t serial; ///< never reused, unlike the id
    const uint32_t card;   ///< the id of the hardware that the node belongs to, if any
    const uint32_t client; ///< the id of the program that the node belongs to, if any
    const bool plays, records;
    /// Whether the node connects itself to devices, as studio programs do. The meaning of its channels is
    /// unknown then.
    const bool linksItself;
    QString description;
    uint32_t part = SPA_ID_INVALID; ///< the index of the part of the card
    uint32_t entries = 0; ///< the number of its input channels, including those that aren't listed yet
    uint32_t exits = 0;
    int rate = 0; ///< 0 while it isn't running
    int bits = 0; ///< per sample; 0 while it isn't running
    /// Whether the node has more than two channels, however many the device has.
    bool hasSurround = false;
    /// Whether the node only passes on the sound of others, which is assumed until the server tells more.
    bool passesOn = true;
    std::vector<float> volumes;

private:
    static bool isStudio(const spa_dict *properties);
    static void info(void *self, const pw_node_info *info);
    static void parameter(void *self, int, uint32_t id, uint32_t, uint32_t, const spa_pod *value);
    void addRates(uint32_t choice, std::span<const int32_t> rates);

    const std::function<void()> _changed;
    std::vector<std::pair<int, int>> _rates; ///< the lowest and the highest rate of each of its formats
};

} // namespace platform
