#pragma once

#include "platform/audio/Devices.h"

#include <QHash>
#include <cmath>
#include <functional>
#include <map>
#include <pipewire/pipewire.h>

namespace platform {

/// An object of the sound server of which this program wants to hear.
class ServerObject {
public:
    ServerObject(pw_registry *registry, uint32_t id, const char *type, uint32_t version);
    ~ServerObject() { pw_proxy_destroy(_proxy); }
    ServerObject(const ServerObject &) = delete;
    ServerObject &operator=(const ServerObject &) = delete;

    const uint32_t id;

protected:
    /// The events get this object as their data.
    template <class Events> void listen(const Events &events) {
        pw_proxy_add_object_listener(_proxy, &_hook, &events, this);
    }

    /// Calls with each kind of parameter that may be read and has changed since the last time.
    void readChanged(const spa_param_info *params, uint32_t count, const std::function<void(uint32_t)> &read);

    pw_proxy *const _proxy;

private:
    spa_hook _hook = {};
    std::map<uint32_t, uint32_t> _seen; ///< flags of the parameters
};

/// How long sound takes between a port and the ear or the microphone: the sum of the three.
struct PortDelay {
    float turns = 0;
    int32_t rest = 0; ///< frames
    int64_t nanoseconds = 0;

    int64_t frames(double turnLength, double rate) const {
        return std::llround(turns * turnLength + rest + double(nanoseconds) * 1e-9 * rate);
    }
    auto operator<=>(const PortDelay &) const = default;
};

/// Where the sound of one channel enters or leaves a device.
class ServerPort : public ServerObject {
public:
    ServerPort(pw_registry *registry, uint32_t id, const spa_dict *properties, std::function<void()> changed);

    const uint32_t node;
    const bool entry; ///< of sound into the device
    const int number;
    const QString channel;
    PortDelay delay;

private:
    static void info(void *self, const pw_port_info *info);
    static void parameter(void *self, int, uint32_t id, uint32_t, uint32_t, const spa_pod *value);

    const std::function<void()> _changed;
};

/// A device as the server sees it.
class ServerNode : public ServerObject {
public:
    ServerNode(pw_registry *registry, uint32_t id, const spa_dict *properties, std::function<void()> changed);

    static bool isDevice(const spa_dict *properties);
    bool canRunAt(int rate) const;

    const QString name; ///< for programs: the same after a restart
    const QString description;
    const uint64_t serial; ///< unlike the id, nobody else gets it later
    const uint32_t card;   ///< the hardware that it belongs to, if any
    const bool plays, records;
    int rate = 0;         ///< 0: it doesn't run
    uint32_t entries = 0; ///< ports that it has, listed already or not
    uint32_t exits = 0;

private:
    static void info(void *self, const pw_node_info *info);
    static void parameter(void *self, int, uint32_t id, uint32_t, uint32_t, const spa_pod *value);

    const std::function<void()> _changed;
    std::vector<std::pair<int, int>> _rates; ///< the lowest and the highest, for each of its formats
};

/// Hardware, such as a sound card or a headset: one or several devices.
class ServerCard : public ServerObject {
public:
    ServerCard(pw_registry *registry, uint32_t id, std::function<void()> changed);

    QString maker, model, connection;

private:
    static void info(void *self, const pw_device_info *info);

    const std::function<void()> _changed;
};

/// Values that programs share: the default devices, and how the server is set.
class ServerValues : public ServerObject {
public:
    ServerValues(pw_registry *registry, uint32_t id, std::function<void()> changed);

    QString value(const QString &key) const { return _values.value(key); }

private:
    static int property(void *self, uint32_t subject, const char *key, const char *type, const char *value);

    const std::function<void()> _changed;
    QHash<QString, QString> _values;
};

/// What the sound server has to offer. Belongs to the server's loop, like everything in this folder.
class SoundGraph {
public:
    /// Calls changed, often several times for one change.
    SoundGraph(pw_core *core, std::function<void()> changed);
    ~SoundGraph();

    std::vector<AudioDevice> devices() const;
    QString defaultDevice(bool input) const;

    const ServerNode *node(const QString &name) const;
    /// Its ports in the order of the channels; none while the server has not listed them all.
    std::vector<const ServerPort *> ports(const ServerNode &node, bool entry) const;
    /// The same for a node of this program, which has that many.
    std::vector<const ServerPort *> ports(uint32_t node, bool entry, size_t count) const;

private:
    static void added(void *self, uint32_t id, uint32_t, const char *type, uint32_t,
                      const spa_dict *properties);
    static void removed(void *self, uint32_t id);
    AudioDevice describe(const ServerNode &node) const;

    const std::function<void()> _changed;
    pw_registry *const _registry;
    spa_hook _hook = {};
    std::map<uint32_t, ServerNode> _nodes;
    std::map<uint32_t, ServerPort> _ports;
    std::map<uint32_t, ServerCard> _cards;
    std::map<uint32_t, ServerValues> _values;
    uint32_t _defaults = SPA_ID_INVALID; ///< which of them are what
    uint32_t _settings = SPA_ID_INVALID;
};

} // namespace platform
