#pragma once

#include "platform/audio/units/UnitParameter.h"

#include <lilv/lilv.h>
#include <memory>
#include <optional>
#include <vector>

/// LilvNodes stands for all types of collections.
struct LilvFree {
    void operator()(LilvNode *node) const { lilv_node_free(node); }
    void operator()(LilvNodes *nodes) const { lilv_nodes_free(nodes); }
    void operator()(LilvState *state) const { lilv_state_free(state); }
    void operator()(LilvWorld *world) const { lilv_world_free(world); }
};
template <class T> using Lilv = std::unique_ptr<T, LilvFree>;

/// The description in the text files of a unit. Reading it runs none of the unit's code.
class Description {
public:
    struct Port {
        enum class Type { Audio, Control, Cv, Atom, Other };
        Type type = Type::Other;
        bool isInput = false;
        bool isSideChain = false;
        bool isLatency = false;
        /// Whether the port accepts messages about the unit's properties, such as the file with which it
        /// works.
        bool takesMessages = false;
        uint32_t bytes = 0;                ///< the least size of the buffer for messages
        platform::UnitParameter parameter; ///< for control ports
    };

    /// Returns the descriptions of all installed units.
    static Lilv<LilvWorld> world();

    Description(LilvWorld *world, const LilvPlugin *plugin) : _world(world), _plugin(plugin) {}

    const LilvPlugin *plugin() const { return _plugin; }
    LilvWorld *lilvWorld() const { return _world; }
    QString uri() const;
    QString name() const;
    QString maker() const;
    /// Returns the last part of the URI of its class: "ReverbPlugin".
    QString kind() const;
    /// Returns the ports. Without a rate, they have no parameters, which take long to read.
    std::vector<Port> ports(std::optional<double> rate = {}) const;
    /// Returns the parameters without a port: properties that name a file, by their URIs.
    std::vector<std::pair<QString, platform::UnitParameter>> files() const;
    QStringList requiredFeatures() const;

    Lilv<LilvNode> node(const char *uri) const { return Lilv<LilvNode>(lilv_new_uri(_world, uri)); }
    /// Returns the first value of a predicate as text.
    QString textOf(const LilvNode *subject, const char *predicate) const;

private:
    Port port(const LilvPort *port, std::optional<double> rate) const;
    platform::UnitParameter parameter(const LilvPort *port, double rate) const;
    bool has(const LilvPort *port, const char *property) const;
    Lilv<LilvNode> first(const LilvPort *port, const char *predicate) const;

    LilvWorld *_world;
    const LilvPlugin *_plugin;
};
