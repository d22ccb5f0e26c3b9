/*
 * Reads what the files of an LV2 plugin say about it, through lilv, mostly by asking for the value
 * of a predicate. ports() passes each port to port(), which finds its type and, for control ports
 * and if a rate is given, calls parameter() for the name, range and choices. files() adds the
 * properties that have no port. Nodes that lilv hands over are held by Lilv pointers, which free
 * them; those it only lends stay plain pointers. The world must outlive the description, which
 * doesn't own it.
 */
#include "helpers/units/Description.h"

#include <QHash>
#include <QStringList>
#include <algorithm>
#include <cmath>
#include <lv2/atom/atom.h>
#include <lv2/core/lv2.h>
#include <lv2/patch/patch.h>
#include <lv2/port-groups/port-groups.h>
#include <lv2/port-props/port-props.h>
#include <lv2/resize-port/resize-port.h>
#include <lv2/units/units.h>

using platform::UnitParameter;

static constexpr const char *RdfType = "http://www.w3.org/1999/02/22-rdf-syntax-ns#type";
static constexpr const char *Label = "http://www.w3.org/2000/01/rdf-schema#label";
static constexpr const char *Comment = "http://www.w3.org/2000/01/rdf-schema#comment";
static constexpr const char *Range = "http://www.w3.org/2000/01/rdf-schema#range";

// Null gives an empty text, so callers needn't check whether a value exists. Line breaks and
// repeated spaces become single spaces.
static QString textOf(const LilvNode *node) {
    return node ? QString::fromUtf8(lilv_node_as_string(node)).simplified() : QString();
}

// Without a "#", lastIndexOf() returns -1, and the whole text is returned.
static QString endOf(const QString &uri) { return uri.mid(uri.lastIndexOf('#') + 1); }

/// Returns the sign of a unit of measurement. The files that describe it aren't installed on every machine.
static QString signOf(const QString &unit) {
    static const QHash<QString, QString> signs = {
        {"db", "dB"},
        {"hz", "Hz"},
        {"khz", "kHz"},
        {"mhz", "MHz"},
        {"pc", "%"},
        {"s", "s"},
        {"ms", "ms"},
        {"min", "min"},
        {"degree", "°"},
        {"cent", "ct"},
        {"semitone12TET", "st"},
        {"oct", "oct"},
        {"bpm", "BPM"},
        {"beat", "beats"},
        {"bar", "bars"},
        {"frame", "frames"},
        {"m", "m"},
        {"cm", "cm"},
        {"mm", "mm"},
        {"km", "km"},
        {"inch", "″"},
        {"mile", "mi"},
    };
    // An unknown unit gives an empty sign.
    return signs.value(unit);
}

Lilv<LilvWorld> Description::world() {
    Lilv<LilvWorld> world(lilv_world_new());
    lilv_world_load_all(world.get());
    return world;
}

// The plugin keeps its URI, so this node must not be freed, unlike those of the name and the
// author below.
QString Description::uri() const { return QString::fromUtf8(lilv_node_as_uri(lilv_plugin_get_uri(_plugin))); }

QString Description::name() const { return ::textOf(Lilv<LilvNode>(lilv_plugin_get_name(_plugin)).get()); }

QString Description::maker() const {
    return ::textOf(Lilv<LilvNode>(lilv_plugin_get_author_name(_plugin)).get());
}

/// lilv itself recognises classes only if the files of LV2 itself are installed.
QString Description::kind() const {
    const Lilv<LilvNodes> types(lilv_plugin_get_value(_plugin, node(RdfType).get()));
    QString kind;
    LILV_FOREACH(nodes, i, types.get()) {
        const QString type = ::textOf(lilv_nodes_get(types.get(), i));
        // Each plugin may also have the general class, which says nothing about its kind. Classes
        // from other vocabularies are skipped, and if several remain, the last one counts.
        if (type.startsWith(LV2_CORE_PREFIX) && type != LV2_CORE__Plugin)
            kind = endOf(type);
    }
    return kind;
}

QStringList Description::requiredFeatures() const {
    const Lilv<LilvNodes> features(lilv_plugin_get_required_features(_plugin));
    QStringList uris;
    LILV_FOREACH(nodes, i, features.get())
    uris += ::textOf(lilv_nodes_get(features.get(), i));
    return uris;
}

QString Description::textOf(const LilvNode *subject, const char *predicate) const {
    // The temporary node of the predicate lives until the end of this statement, which is long
    // enough for the query.
    return ::textOf(Lilv<LilvNode>(lilv_world_get(_world, subject, node(predicate).get(), nullptr)).get());
}

bool Description::has(const LilvPort *port, const char *property) const {
    return lilv_port_has_property(_plugin, port, node(property).get());
}

Lilv<LilvNode> Description::first(const LilvPort *port, const char *predicate) const {
    return Lilv<LilvNode>(lilv_port_get(_plugin, port, node(predicate).get()));
}

// The place of a port in the result is its LV2 index, so ports of an unknown type are kept, too,
// as Other.
std::vector<Description::Port> Description::ports(std::optional<double> rate) const {
    std::vector<Port> ports;
    for (uint32_t i = 0; i < lilv_plugin_get_num_ports(_plugin); i++)
        ports.push_back(port(lilv_plugin_get_port_by_index(_plugin, i), rate));
    return ports;
}

Description::Port Description::port(const LilvPort *port, std::optional<double> rate) const {
    const auto is = [&](const char *type) { return lilv_port_is_a(_plugin, port, node(type).get()); };
    Port result;
    result.isInput = is(LV2_CORE__InputPort);
    if (is(LV2_CORE__AudioPort)) {
        const Lilv<LilvNode> group = first(port, LV2_PORT_GROUPS__group);
        result.type = Port::Type::Audio;
        // A port is a side chain either by its own property or because its group is declared as
        // the side chain of another group.
        result.isSideChain = has(port, LV2_CORE_PREFIX "isSideChain") ||
                             (group && !textOf(group.get(), LV2_PORT_GROUPS__sideChainOf).isEmpty());
    } else if (is(LV2_CORE__ControlPort)) {
        result.type = Port::Type::Control;
        // Without a rate, isLatency stays false as well, not only the parameter empty.
        if (!rate)
            return result;
        const QString designation = ::textOf(first(port, LV2_CORE__designation).get());
        result.parameter = parameter(port, *rate);
        result.isLatency =
            !result.isInput && (has(port, LV2_CORE__reportsLatency) || designation == LV2_CORE__latency);
        // parameter() may have hidden the port already, so this only adds reasons to hide it.
        result.parameter.isHidden |=
            result.isLatency || designation == LV2_CORE__enabled || designation == LV2_CORE__freeWheeling;
    } else if (is(LV2_CORE__CVPort)) {
        result.type = Port::Type::Cv;
    } else if (is(LV2_ATOM__AtomPort)) {
        const Lilv<LilvNode> size = first(port, LV2_RESIZE_PORT__minimumSize);
        result.type = Port::Type::Atom;
        // A missing or negative size becomes 0.
        result.bytes = size ? uint32_t(std::max(lilv_node_as_int(size.get()), 0)) : 0;
        result.takesMessages = lilv_port_supports_event(_plugin, port, node(LV2_PATCH__Message).get());
    }
    return result;
}

UnitParameter Description::parameter(const LilvPort *port, double rate) const {
    using Kind = UnitParameter::Kind;
    UnitParameter parameter;
    parameter.symbol = ::textOf(lilv_port_get_symbol(_plugin, port));
    parameter.name = ::textOf(Lilv<LilvNode>(lilv_port_get_name(_plugin, port)).get());
    parameter.help = ::textOf(first(port, Comment).get());
    // The name of the group is preferred, and its label is used only if there is no name.
    if (const Lilv<LilvNode> group = first(port, LV2_PORT_GROUPS__group))
        for (const char *name : {LV2_CORE__name, Label})
            if (parameter.group.isEmpty())
                parameter.group = textOf(group.get(), name);
    // A symbol in the loaded files comes first. Otherwise the end of the unit's URI is looked up
    // in the table: "#hz" gives "Hz".
    if (const Lilv<LilvNode> unit = first(port, LV2_UNITS__unit)) {
        parameter.unit = textOf(unit.get(), LV2_UNITS__symbol);
        if (parameter.unit.isEmpty())
            parameter.unit = signOf(endOf(::textOf(unit.get())));
    }

    LilvNode *standard = nullptr, *lowest = nullptr, *highest = nullptr;
    // The caller owns these three nodes, and those without a value stay null. number() below takes
    // over and frees each of them, so it must be called exactly once for each.
    lilv_port_get_range(_plugin, port, &standard, &lowest, &highest);
    // With this property, the values are fractions of the sample rate: 0.5 means 24000 at 48000
    // Hz.
    const double scale = has(port, LV2_CORE__sampleRate) ? rate : 1;
    const auto number = [&](LilvNode *node, double otherwise) {
        const Lilv<LilvNode> owned(node);
        const double value = owned ? double(lilv_node_as_float(node)) : otherwise;
        // The fallback replaces values that are missing, infinite or not a number. It isn't
        // scaled, because it may derive from limits that already are.
        return std::isfinite(value) ? value * scale : otherwise;
    };
    // The order matters: the fallback for the highest value needs the lowest one, and that for the
    // default needs both.
    parameter.lowest = number(lowest, 0);
    parameter.highest = number(highest, std::max(1.0, parameter.lowest));
    // Without a default, the value nearest to 0 is taken: -10 for a range from -60 to -10. The
    // inner maximum is there because std::clamp() requires limits in the right order, which the
    // files may not give.
    parameter.standard =
        number(standard, std::clamp(0.0, parameter.lowest, std::max(parameter.lowest, parameter.highest)));
    // For example, with limits of 0 and 0.5 at 48000 Hz, a default of 440 has become 21120000,
    // which is above 24000. Dividing restores 440.
    if (scale != 1 && parameter.standard > parameter.highest)
        // Some units give the default in hertz, although their limits are relative.
        parameter.standard /= scale;

    if (LilvScalePoints *const points = lilv_port_get_scale_points(_plugin, port)) {
        LILV_FOREACH(scale_points, i, points) {
            const LilvScalePoint *point = lilv_scale_points_get(points, i);
            // The value and the label belong to the collection, so both are copied before it is
            // freed.
            parameter.choices.push_back({double(lilv_node_as_float(lilv_scale_point_get_value(point))),
                                         ::textOf(lilv_scale_point_get_label(point))});
        }
        lilv_scale_points_free(points);
        std::ranges::sort(parameter.choices, {}, &UnitParameter::Choice::value);
    }
    // A logarithmic scale can't include 0 or negative values, so such a range is treated as
    // linear.
    parameter.isLogarithmic = has(port, LV2_PORT_PROPS__logarithmic) && parameter.lowest > 0;
    parameter.isWhole = has(port, LV2_CORE__integer);
    parameter.isHidden = has(port, LV2_PORT_PROPS__notOnGUI);
    // The file counts the points in the range, whereas this counts the intervals between them: 5
    // points give 4 steps. Both 0 and 1 give 0.
    if (const Lilv<LilvNode> steps = first(port, LV2_PORT_PROPS__rangeSteps))
        parameter.steps = std::max(lilv_node_as_int(steps.get()) - 1, 0);
    // The first match wins. An output stays an output even if it is also toggled, and an
    // enumeration without any choices falls through to a switch or a number.
    parameter.kind = lilv_port_is_a(_plugin, port, node(LV2_CORE__OutputPort).get())  ? Kind::Output
                     : has(port, LV2_PORT_PROPS__trigger)                             ? Kind::Trigger
                     : has(port, LV2_CORE__enumeration) && !parameter.choices.empty() ? Kind::Choice
                     : has(port, LV2_CORE__toggled)                                   ? Kind::Switch
                                                                                      : Kind::Number;
    return parameter;
}

std::vector<std::pair<QString, UnitParameter>> Description::files() const {
    std::vector<std::pair<QString, UnitParameter>> files;
    const Lilv<LilvNodes> properties(lilv_plugin_get_value(_plugin, node(LV2_PATCH__writable).get()));
    LILV_FOREACH(nodes, i, properties.get()) {
        const LilvNode *property = lilv_nodes_get(properties.get(), i);
        // Only properties whose value is a path name a file. Other writable properties are left
        // out.
        if (textOf(property, Range) != LV2_ATOM__Path)
            continue;
        const QString uri = ::textOf(property);
        // There is no port whose symbol could be used, so the URI identifies the parameter.
        files.emplace_back(uri, UnitParameter{.kind = UnitParameter::Kind::File,
                                              .symbol = uri,
                                              .name = textOf(property, Label),
                                              .help = textOf(property, Comment)});
    }
    return files;
}
