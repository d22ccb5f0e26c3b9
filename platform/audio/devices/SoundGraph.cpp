#include "platform/audio/devices/SoundGraph.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>
#include <algorithm>
#include <pipewire/extensions/metadata.h>
#include <spa/param/audio/format.h>
#include <spa/param/latency-utils.h>
#include <spa/pod/iter.h>
#include <span>

namespace platform {

static QString text(const spa_dict *properties, const char *key) {
    return QString::fromUtf8(spa_dict_lookup(properties, key));
}

static uint32_t number(const spa_dict *properties, const char *key) {
    bool valid = false;
    const uint32_t number = text(properties, key).toUInt(&valid);
    return valid ? number : SPA_ID_INVALID;
}

ServerObject::ServerObject(pw_registry *registry, uint32_t id, const char *type, uint32_t version) :
    id(id), _proxy(static_cast<pw_proxy *>(pw_registry_bind(registry, id, type, version, 0))) {}

void ServerObject::readChanged(const spa_param_info *params, uint32_t count,
                               const std::function<void(uint32_t)> &read) {
    for (const spa_param_info &param : std::span(params, count)) {
        const bool changed = std::exchange(_seen[param.id], param.flags) != param.flags;
        if (changed && (param.flags & SPA_PARAM_INFO_READ))
            read(param.id);
    }
}

ServerPort::ServerPort(pw_registry *registry, uint32_t id, const spa_dict *properties,
                       std::function<void()> changed) :
    ServerObject(registry, id, PW_TYPE_INTERFACE_Port, PW_VERSION_PORT),
    node(platform::number(properties, PW_KEY_NODE_ID)),
    entry(text(properties, PW_KEY_PORT_DIRECTION) == "in"),
    number(int(platform::number(properties, PW_KEY_PORT_ID))),
    channel(text(properties, PW_KEY_AUDIO_CHANNEL)),
    _changed(std::move(changed)) {
    static constexpr pw_port_events Events = {PW_VERSION_PORT_EVENTS, info, parameter};
    listen(Events);
}

void ServerPort::info(void *self, const pw_port_info *info) {
    auto *port = static_cast<ServerPort *>(self);
    port->readChanged(info->params, info->n_params, [port](uint32_t id) {
        if (id == SPA_PARAM_Latency)
            pw_port_enum_params(reinterpret_cast<pw_port *>(port->_proxy), 0, id, 0, UINT32_MAX, nullptr);
    });
}

void ServerPort::parameter(void *self, int, uint32_t id, uint32_t, uint32_t, const spa_pod *value) {
    auto *port = static_cast<ServerPort *>(self);
    spa_latency_info latency;
    const spa_direction towardsDevice = port->entry ? SPA_DIRECTION_INPUT : SPA_DIRECTION_OUTPUT;
    if (id != SPA_PARAM_Latency || spa_latency_parse(value, &latency) < 0 ||
        latency.direction != towardsDevice)
        return;
    port->delay = {latency.max_quantum, int32_t(latency.max_rate), int64_t(latency.max_ns)};
    port->_changed();
}

static const char *const OutputClasses[] = {"Audio/Sink", "Audio/Duplex"};
static const char *const InputClasses[] = {"Audio/Source", "Audio/Source/Virtual", "Audio/Duplex"};

static bool hasClass(const spa_dict *properties, std::span<const char *const> classes) {
    return std::ranges::find(classes, text(properties, PW_KEY_MEDIA_CLASS)) != classes.end();
}

bool ServerNode::isDevice(const spa_dict *properties) {
    return hasClass(properties, OutputClasses) || hasClass(properties, InputClasses);
}

ServerNode::ServerNode(pw_registry *registry, uint32_t id, const spa_dict *properties,
                       std::function<void()> changed) :
    ServerObject(registry, id, PW_TYPE_INTERFACE_Node, PW_VERSION_NODE),
    name(text(properties, PW_KEY_NODE_NAME)),
    description(text(properties, PW_KEY_NODE_DESCRIPTION)),
    serial(text(properties, PW_KEY_OBJECT_SERIAL).toULongLong()),
    card(number(properties, PW_KEY_DEVICE_ID)),
    plays(hasClass(properties, OutputClasses)),
    records(hasClass(properties, InputClasses)),
    _changed(std::move(changed)) {
    static constexpr pw_node_events Events = {PW_VERSION_NODE_EVENTS, info, parameter};
    listen(Events);
}

void ServerNode::info(void *self, const pw_node_info *info) {
    auto *node = static_cast<ServerNode *>(self);
    node->entries = info->n_input_ports;
    node->exits = info->n_output_ports;
    node->_changed();
    node->readChanged(info->params, info->n_params, [node](uint32_t id) {
        if (id == SPA_PARAM_Format)
            node->rate = 0;
        else if (id == SPA_PARAM_EnumFormat)
            node->_rates.clear();
        else
            return;
        pw_node_enum_params(reinterpret_cast<pw_node *>(node->_proxy), 0, id, 0, UINT32_MAX, nullptr);
    });
}

void ServerNode::parameter(void *self, int, uint32_t id, uint32_t, uint32_t, const spa_pod *value) {
    auto *node = static_cast<ServerNode *>(self);
    const spa_pod_prop *property = spa_pod_find_prop(value, nullptr, SPA_FORMAT_AUDIO_rate);
    if (!property)
        return;
    uint32_t count, choice;
    const spa_pod *values = spa_pod_get_values(&property->value, &count, &choice);
    if (SPA_POD_TYPE(values) != SPA_TYPE_Int || count == 0)
        return;

    std::span rates(static_cast<const int32_t *>(SPA_POD_BODY_CONST(values)), count);
    if (id == SPA_PARAM_Format) {
        node->rate = rates[0];
    } else if (choice == SPA_CHOICE_Range || choice == SPA_CHOICE_Step) {
        node->_rates.emplace_back(rates[1], rates[2]);
    } else {
        for (int rate : rates)
            node->_rates.emplace_back(rate, rate);
    }
    node->_changed();
}

bool ServerNode::canRunAt(int rate) const {
    const auto holds = [rate](const auto &range) { return range.first <= rate && rate <= range.second; };
    return std::ranges::any_of(_rates, holds);
}

ServerCard::ServerCard(pw_registry *registry, uint32_t id, std::function<void()> changed) :
    ServerObject(registry, id, PW_TYPE_INTERFACE_Device, PW_VERSION_DEVICE), _changed(std::move(changed)) {
    static constexpr pw_device_events Events = {PW_VERSION_DEVICE_EVENTS, info, nullptr};
    listen(Events);
}

void ServerCard::info(void *self, const pw_device_info *info) {
    auto *card = static_cast<ServerCard *>(self);
    card->maker = text(info->props, PW_KEY_DEVICE_VENDOR_NAME);
    card->model = text(info->props, PW_KEY_DEVICE_PRODUCT_NAME);
    card->connection = text(info->props, PW_KEY_DEVICE_BUS);
    card->_changed();
}

ServerValues::ServerValues(pw_registry *registry, uint32_t id, std::function<void()> changed) :
    ServerObject(registry, id, PW_TYPE_INTERFACE_Metadata, PW_VERSION_METADATA),
    _changed(std::move(changed)) {
    static constexpr pw_metadata_events Events = {PW_VERSION_METADATA_EVENTS, property};
    listen(Events);
}

int ServerValues::property(void *self, uint32_t subject, const char *key, const char *, const char *value) {
    auto *values = static_cast<ServerValues *>(self);
    if (subject != PW_ID_CORE)
        return 0;
    if (!key)
        values->_values.clear();
    else
        values->_values[key] = value;
    values->_changed();
    return 0;
}

SoundGraph::SoundGraph(pw_core *core, std::function<void()> changed) :
    _changed(std::move(changed)), _registry(pw_core_get_registry(core, PW_VERSION_REGISTRY, 0)) {
    static constexpr pw_registry_events Events = {PW_VERSION_REGISTRY_EVENTS, added, removed};
    pw_registry_add_listener(_registry, &_hook, &Events, this);
}

SoundGraph::~SoundGraph() { pw_proxy_destroy(reinterpret_cast<pw_proxy *>(_registry)); }

void SoundGraph::added(void *self, uint32_t id, uint32_t, const char *typeName, uint32_t,
                       const spa_dict *properties) {
    auto *graph = static_cast<SoundGraph *>(self);
    const std::string_view type = typeName;
    if (type == PW_TYPE_INTERFACE_Port) {
        graph->_ports.try_emplace(id, graph->_registry, id, properties, graph->_changed);
    } else if (type == PW_TYPE_INTERFACE_Node && ServerNode::isDevice(properties)) {
        graph->_nodes.try_emplace(id, graph->_registry, id, properties, graph->_changed);
    } else if (type == PW_TYPE_INTERFACE_Device && text(properties, PW_KEY_MEDIA_CLASS) == "Audio/Device") {
        graph->_cards.try_emplace(id, graph->_registry, id, graph->_changed);
    } else if (type == PW_TYPE_INTERFACE_Metadata) {
        const QString name = text(properties, PW_KEY_METADATA_NAME);
        if (name != "default" && name != "settings")
            return;
        (name == "default" ? graph->_defaults : graph->_settings) = id;
        graph->_values.try_emplace(id, graph->_registry, id, graph->_changed);
    } else {
        return;
    }
    graph->_changed();
}

void SoundGraph::removed(void *self, uint32_t id) {
    auto *graph = static_cast<SoundGraph *>(self);
    if (graph->_ports.erase(id) + graph->_nodes.erase(id) + graph->_cards.erase(id) +
        graph->_values.erase(id))
        graph->_changed();
}

const ServerNode *SoundGraph::node(const QString &name) const {
    const auto found = std::ranges::find(_nodes, name, [](const auto &entry) { return entry.second.name; });
    return found == _nodes.end() ? nullptr : &found->second;
}

std::vector<const ServerPort *> SoundGraph::ports(const ServerNode &node, bool entry) const {
    return ports(node.id, entry, entry ? node.entries : node.exits);
}

std::vector<const ServerPort *> SoundGraph::ports(uint32_t node, bool entry, size_t count) const {
    std::vector<const ServerPort *> ports;
    for (const auto &[id, port] : _ports)
        if (port.node == node && port.entry == entry)
            ports.push_back(&port);
    if (ports.size() != count)
        return {};
    std::ranges::sort(ports, {}, &ServerPort::number);
    return ports;
}

static QString valueOf(const std::map<uint32_t, ServerValues> &values, uint32_t id, const QString &key) {
    const auto found = values.find(id);
    return found == values.end() ? QString() : found->second.value(key);
}

QString SoundGraph::defaultDevice(bool input) const {
    const QString value = valueOf(_values, _defaults, input ? "default.audio.source" : "default.audio.sink");
    const QString name = QJsonDocument::fromJson(value.toUtf8())["name"].toString();
    return node(name) ? name : QString();
}

std::vector<AudioDevice> SoundGraph::devices() const {
    std::vector<AudioDevice> devices;
    for (const auto &[id, node] : _nodes)
        if (AudioDevice device = describe(node); !device.outputs.isEmpty() || !device.inputs.isEmpty())
            devices.push_back(std::move(device));
    return devices;
}

AudioDevice SoundGraph::describe(const ServerNode &node) const {
    AudioDevice device{.id = node.name, .name = node.description.isEmpty() ? node.name : node.description};
    if (const auto card = _cards.find(node.card); card != _cards.end()) {
        device.maker = card->second.maker;
        device.model = card->second.model;
        device.connection = card->second.connection;
    }

    const int usualRate = valueOf(_values, _settings, "clock.rate").toInt();
    device.rate = node.rate ? node.rate : usualRate;
    static const QRegularExpression Number("\\d+");
    for (const auto &match : Number.globalMatch(valueOf(_values, _settings, "clock.allowed-rates")))
        if (const int rate = match.captured().toInt(); node.canRunAt(rate))
            device.rates.push_back(rate);
    if (device.rates.empty())
        device.rates.push_back(device.rate);

    const double turnLength = valueOf(_values, _settings, "clock.quantum").toDouble();
    const auto describePorts = [&](bool entry, QStringList &channels) {
        for (const ServerPort *port : ports(node, entry)) {
            channels.append(port->channel);
            device.latency = std::max(device.latency, port->delay.frames(turnLength, device.rate));
        }
    };
    if (node.plays)
        describePorts(true, device.outputs);
    if (node.records)
        describePorts(false, device.inputs);
    return device;
}

} // namespace platform
