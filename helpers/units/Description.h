#pragma once

#include "platform/audio/units/UnitParameter.h"

#include <lilv/lilv.h>
#include <memory>
#include <optional>
#include <vector>

/// Collections are all of one type.
struct LilvFree {
    void operator()(LilvNode *node) const { lilv_node_free(node); }
    void operator()(LilvNodes *nodes) const { lilv_nodes_free(nodes); }
    void operator()(LilvState *state) const { lilv_state_free(state); }
    void operator()(LilvWorld *world) const { lilv_world_free(world); }
};
template <class T> using Lilv = std::unique_ptr<T, LilvFree>;

/// What the text files say that come with a unit. None of its code runs for that.
class Description {
public:
    struct Port {
        enum class Type { Audio, Control, Cv, Atom, Other };
        Type type = Type::Other;
        bool isInput = false;
        bool isSideChain = false;
        bool isLatency = false;
        bool takesMessages = false;        ///< about the unit's properties, such as a file that it works with
        uint32_t bytes = 0;                ///< that messages need at least
        platform::UnitParameter parameter; ///< of a control port
    };

    /// Of all units that are installed.
    static Lilv<LilvWorld> world();

    Description(LilvWorld *world, const LilvPlugin *plugin) : _world(world), _plugin(plugin) {}

    const LilvPlugin *plugin() const { return _plugin; }
    LilvWorld *lilvWorld() const { return _world; }
    QString uri() const;
    QString name() const;
    QString maker() const;
    /// The end of its class's URI: "ReverbPlugin".
    QString kind() const;
    /// Without a rate they come without their parameters, which take long to read.
    std::vector<Port> ports(std::optional<double> rate = {}) const;
    /// Parameters without a port: the URIs of properties that hold a file.
    std::vector<std::pair<QString, platform::UnitParameter>> files() const;
    QStringList requiredFeatures() const;

    Lilv<LilvNode> node(const char *uri) const { return Lilv<LilvNode>(lilv_new_uri(_world, uri)); }
    /// What is said of something under a name: the first, or all.
    QString textOf(const LilvNode *subject, const char *predicate) const;

private:
    Port port(const LilvPort *port, std::optional<double> rate) const;
    platform::UnitParameter parameter(const LilvPort *port, double rate) const;
    bool has(const LilvPort *port, const char *property) const;
    Lilv<LilvNode> first(const LilvPort *port, const char *predicate) const;

    LilvWorld *_world;
    const LilvPlugin *_plugin;
};
