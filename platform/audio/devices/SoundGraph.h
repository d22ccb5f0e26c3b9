#pragma once

#include "platform/audio/Devices.h"
#include "platform/audio/devices/ServerCard.h"
#include "platform/audio/devices/ServerChannel.h"
#include "platform/audio/devices/ServerClient.h"
#include "platform/audio/devices/ServerNode.h"
#include "platform/audio/devices/ServerValues.h"

namespace platform {

/// What the sound server has to offer.
class SoundGraph {
public:
    /// Calls changed, often several times for one change.
    SoundGraph(pw_core *core, std::function<void()> changed);
    ~SoundGraph();

    std::vector<AudioDevice> devices() const;
    QString defaultDevice(bool isInput) const;

    const ServerNode *node(const QString &name) const;
    /// Its channels in their order; none while the server has not listed them all.
    std::vector<const ServerChannel *> channels(const ServerNode &node, bool isEntry) const;
    /// The same for a node of this program, which has that many.
    std::vector<const ServerChannel *> channels(uint32_t node, bool isEntry, size_t count) const;

    std::vector<AudioProgram> programs() const;
    /// A channel by which a program is heard, and the side on which it is recorded: 0 is left.
    struct Exit {
        const AudioProgram *program;
        uint32_t channel;
        size_t side;
    };
    /// Those of all programs.
    std::vector<Exit> exits() const;

    /// Both answer whether there is such a device, and port.
    bool setVolumes(const QString &device, const std::vector<float> &volumes) const;
    bool usePort(const QString &device, const QString &name) const;

private:
    static void added(void *self, uint32_t id, uint32_t, const char *type, uint32_t,
                      const spa_dict *properties);
    static void removed(void *self, uint32_t id);
    const ServerCard *cardOf(const ServerNode &node) const;
    AudioDevice describe(const ServerNode &node) const;
    QString value(const QString &name, const QString &key) const;
    /// Null: it only passes on what others play, or the server hasn't said yet whose it is.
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
    std::map<uint32_t, std::pair<uint32_t, uint32_t>> _links; ///< from a channel to another one
};

} // namespace platform
