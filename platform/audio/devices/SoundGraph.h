#pragma once

#include "platform/audio/Devices.h"
#include "platform/audio/devices/ServerCard.h"
#include "platform/audio/devices/ServerChannel.h"
#include "platform/audio/devices/ServerClient.h"
#include "platform/audio/devices/ServerNode.h"
#include "platform/audio/devices/ServerValues.h"

namespace platform {

/// The objects of the sound server: its devices, the programs that play, and the links between them.
class SoundGraph {
public:
    /// Calls changed at every change, often several times for one.
    SoundGraph(pw_core *core, std::function<void()> changed);
    ~SoundGraph();

    std::vector<AudioDevice> devices() const;
    QString defaultDevice(bool isInput) const;

    const ServerNode *node(const QString &name) const;
    /// Returns the channels of a node in their order, or an empty list while the server hasn't listed all of
    /// them.
    std::vector<const ServerChannel *> channels(const ServerNode &node, bool isEntry) const;
    /// Returns the channels of a node of this program, or an empty list while there are fewer than count.
    std::vector<const ServerChannel *> channels(uint32_t node, bool isEntry, size_t count) const;

    std::vector<AudioProgram> programs() const;
    /// A channel through which a program is heard, and the side on which it is recorded: 0 is left.
    struct Exit {
        const AudioProgram *program;
        uint32_t channel;
        size_t side;
    };
    /// Returns the exits of all programs.
    std::vector<Exit> exits() const;

    /// Both return false if there is no such device or port.
    bool setVolumes(const QString &device, const std::vector<float> &volumes) const;
    bool usePort(const QString &device, const QString &name) const;

private:
    static void added(void *self, uint32_t id, uint32_t, const char *type, uint32_t,
                      const spa_dict *properties);
    static void removed(void *self, uint32_t id);
    const ServerCard *cardOf(const ServerNode &node) const;
    AudioDevice describe(const ServerNode &node) const;
    QString value(const QString &name, const QString &key) const;
    /// Returns null if the node only passes on what others play, or if its program isn't known yet.
    const AudioProgram *programOf(const ServerNode &player) const;
    bool isHeardOn(size_t side, const ServerChannel &exit, const ServerNode &player) const;

    const std::function<void()> _changed;
    pw_registry *const _registry;
    spa_hook _hook = {};
    std::map<uint32_t, ServerNode> _nodes;
    std::map<uint32_t, ServerNode> _players;
    std::map<uint32_t, ServerChannel> _channels;
    std::map<uint32_t, ServerCard> _cards;
    std::map<uint32_t, ServerValues> _values;
    std::map<uint32_t, ServerClient> _clients;
    std::map<uint32_t, std::pair<uint32_t, uint32_t>> _links; ///< from one channel to another
};

} // namespace platform
