/*
 * Mirrors the objects of the sound server and answers questions about them. added() and removed()
 * keep one map for each kind of object, and the objects update themselves through their own
 * events. Each change ends in the same callback, which tells the owner to look again. The queries
 * compute their answers from the maps at every call, so they have no results that could become
 * outdated. Pointers from them lead into the maps and hold only until the object is removed.
 */
#include "platform/audio/devices/SoundGraph.h"

#include <QJsonDocument>
#include <QJsonObject>
#include <QRegularExpression>
#include <algorithm>
#include <pipewire/extensions/metadata.h>

namespace platform {

SoundGraph::SoundGraph(pw_core *core, std::function<void()> changed) :
    _changed(std::move(changed)), _registry(pw_core_get_registry(core, PW_VERSION_REGISTRY, 0)) {
    static constexpr pw_registry_events Events = {PW_VERSION_REGISTRY_EVENTS, added, removed};
    pw_registry_add_listener(_registry, &_hook, &Events, this);
}

// This runs before the maps are destroyed, so no event of the registry can reach them after that.
SoundGraph::~SoundGraph() { pw_proxy_destroy(reinterpret_cast<pw_proxy *>(_registry)); }

void SoundGraph::added(void *self, uint32_t id, uint32_t, const char *typeName, uint32_t,
                       const spa_dict *properties) {
    auto *graph = static_cast<SoundGraph *>(self);
    const std::string_view type = typeName;
    const auto add = [&](auto &objects) {
        // The object is built in place because it can't be copied and has given its own address to
        // the server for the callbacks. An id that is already present keeps its object.
        objects.try_emplace(id, graph->_registry, id, properties, graph->_changed);
        graph->_changed();
    };
    if (type == PW_TYPE_INTERFACE_Port)
        add(graph->_channels);
    else if (type == PW_TYPE_INTERFACE_Node && ServerNode::isDevice(properties))
        add(graph->_nodes);
    else if (type == PW_TYPE_INTERFACE_Node && ServerNode::isPlayer(properties))
        add(graph->_players);
    else if (type == PW_TYPE_INTERFACE_Client)
        add(graph->_clients);
    else if (type == PW_TYPE_INTERFACE_Device && textOf(properties, PW_KEY_MEDIA_CLASS) == "Audio/Device")
        add(graph->_cards);
    else if (type == PW_TYPE_INTERFACE_Metadata)
        add(graph->_values);
    else if (type == PW_TYPE_INTERFACE_Link) {
        // A link needs no object of its own: the ids of the channels it leads from and to, in this
        // order, are all that isHeardOn() uses.
        graph->_links[id] = {idOf(properties, PW_KEY_LINK_OUTPUT_PORT),
                             idOf(properties, PW_KEY_LINK_INPUT_PORT)};
        graph->_changed();
    }
}

void SoundGraph::removed(void *self, uint32_t id) {
    auto *graph = static_cast<SoundGraph *>(self);
    // An id is added to one map at most, so the sum is 1 for a known object. It is 0 for an object
    // that added() ignored, whose removal changes nothing here.
    if (graph->_channels.erase(id) + graph->_nodes.erase(id) + graph->_cards.erase(id) +
        graph->_values.erase(id) + graph->_players.erase(id) + graph->_clients.erase(id) +
        graph->_links.erase(id))
        graph->_changed();
}

const ServerNode *SoundGraph::node(const QString &name) const {
    const auto found = std::ranges::find(_nodes, name, [](const auto &entry) { return entry.second.name; });
    return found == _nodes.end() ? nullptr : &found->second;
}

std::vector<const ServerChannel *> SoundGraph::channels(const ServerNode &node, bool isEntry) const {
    return channels(node.id, isEntry, isEntry ? node.entries : node.exits);
}

std::vector<const ServerChannel *> SoundGraph::channels(uint32_t node, bool isEntry, size_t count) const {
    std::vector<const ServerChannel *> channels;
    for (const auto &[id, channel] : _channels)
        if (channel.node == node && channel.isEntry == isEntry)
            channels.push_back(&channel);
    // Channels arrive one by one, so the list is all or nothing. If a node has two entries and
    // only one has arrived, the result is empty, and devices() leaves out a device without
    // channels.
    if (channels.size() != count)
        return {};
    // The map's order doesn't have to be that of the channels in the node.
    std::ranges::sort(channels, {}, &ServerChannel::number);
    return channels;
}

QString SoundGraph::value(const QString &name, const QString &key) const {
    const auto found = std::ranges::find(_values, name, [](const auto &entry) { return entry.second.name; });
    return found == _values.end() ? QString() : found->second.value(key);
}

/// The server may name an output as the default input, which records what that output plays. Unless the user
/// has chosen this, a microphone is preferred, or else there is no default input.
QString SoundGraph::defaultDevice(bool isInput) const {
    // The value is a JSON object such as {"name": "speakers"}. A missing or malformed value gives
    // an empty name, and node() then decides whether it leads anywhere.
    const auto named = [&](const char *key) {
        return QJsonDocument::fromJson(value("default", key).toUtf8())["name"].toString();
    };
    const QString name = named(isInput ? "default.audio.source" : "default.audio.sink");
    const ServerNode *node = this->node(name);
    // A name whose node isn't in the graph gives an empty text, for an input too. Only an existing
    // node that doesn't record, and that the user didn't choose, leads to the search for a
    // microphone.
    if (!isInput || !node || node->records || name == named("default.configured.audio.source"))
        return node ? name : QString();
    const auto microphone =
        std::ranges::find_if(_nodes, [](const auto &entry) { return entry.second.records; });
    return microphone == _nodes.end() ? QString() : microphone->second.name;
}

std::vector<AudioDevice> SoundGraph::devices() const {
    std::vector<AudioDevice> devices;
    for (const auto &[id, node] : _nodes)
        if (AudioDevice device = describe(node); !device.outputs.isEmpty() || !device.inputs.isEmpty())
            devices.push_back(std::move(device));
    return devices;
}

// Combines what the node, its channels, its card and the server's settings tell about a device.
// While the node isn't running, the rate of the server's clock stands in for its own.
AudioDevice SoundGraph::describe(const ServerNode &node) const {
    AudioDevice device{.id = node.name,
                       .name = node.description.isEmpty() ? node.name : node.description,
                       .rate = node.rate ? node.rate : value("settings", "clock.rate").toDouble(),
                       .volumes = node.volumes,
                       .bits = node.bits};
    static const QRegularExpression Number("\\d+");
    // If the setting is "[ 44100 48000 96000 ]" and the node can run from 44100 to 48000, the
    // rates are 44100 and 48000.
    for (const auto &match : Number.globalMatch(value("settings", "clock.allowed-rates")))
        if (const int rate = match.captured().toInt(); node.canRunAt(rate))
            device.rates.push_back(rate);
    // Thus the list has at least one rate, even before the node has reported its formats.
    if (device.rates.empty())
        device.rates.push_back(device.rate);

    // A missing setting leaves the default of the field, where a conversion of the empty text
    // would give 0.
    if (const QString least = value("settings", "clock.min-quantum"); !least.isEmpty())
        device.leastFrames = least.toLongLong();
    if (const QString most = value("settings", "clock.max-quantum"); !most.isEmpty())
        device.mostFrames = std::min(most.toLongLong(), qint64(AudioTurn::MostFrames));
    const double turnLength = value("settings", "clock.quantum").toDouble();
    const auto listChannels = [&](bool isEntry, QStringList &names) {
        for (const ServerChannel *channel : channels(node, isEntry)) {
            names.append(channel->name);
            // The slowest channel determines the latency. With turns of 1024 frames at 48000 Hz, a
            // delay of one turn and 1000000 nanoseconds is 1024 + 48 = 1072 frames.
            device.latency = std::max(device.latency, channel->delay.frames(turnLength, device.rate));
        }
    };
    // Names are seen from the user's side: sound enters a node that plays, so its entries are the
    // outputs of the device.
    if (node.plays)
        listChannels(true, device.outputs);
    if (node.records)
        listChannels(false, device.inputs);

    if (const ServerCard *card = cardOf(node)) {
        device.maker = card->maker;
        device.model = card->model;
        device.connection = card->connection;
        for (const CardPort *port : card->ports(node.part, node.records))
            device.ports.append(port->name);
        if (const CardPort *port = card->port(node.part, node.records)) {
            device.port = port->name;
            // The volumes of the port replace those of the node, because setVolumes() changes the
            // port's volumes in this case.
            device.volumes = port->volumes;
            device.isPlugged = port->isPlugged;
        }
    }
    return device;
}

const ServerCard *SoundGraph::cardOf(const ServerNode &node) const {
    const auto card = _cards.find(node.card);
    return card == _cards.end() ? nullptr : &card->second;
}

// Returns null while the program is unknown or has no id yet, and for a player that only passes on
// sound. Programs therefore appear once the server has described both the client and the player.
const AudioProgram *SoundGraph::programOf(const ServerNode &player) const {
    const auto client = _clients.find(player.client);
    const bool isKnown = client != _clients.end() && !client->second.program.id.isEmpty();
    return isKnown && !player.passesOn ? &client->second.program : nullptr;
}

std::vector<AudioProgram> SoundGraph::programs() const {
    std::vector<AudioProgram> programs;
    // A program has an exit for each channel and side, and perhaps several players, but is listed
    // once by its id.
    for (const Exit &exit : exits())
        if (std::ranges::find(programs, exit.program->id, &AudioProgram::id) == programs.end())
            programs.push_back(*exit.program);
    return programs;
}

/// Returns whether a speaker is on that side, or in the middle.
static bool isOnSide(size_t side, const ServerChannel &speaker) {
    // Side 0 is the left one. Numbered channels have no named place, so "AUX0" counts as left,
    // "AUX1" as right and the rest as neither.
    if (speaker.name.startsWith("AUX"))
        return speaker.number == side;
    // "FL" is only on side 0 and "FR" only on side 1, while "FC" and "MONO" end in neither letter
    // and are on both. The low frequency channel is on none.
    return speaker.name != "LFE" && !speaker.name.endsWith(side == 0 ? 'R' : 'L');
}

bool SoundGraph::isHeardOn(size_t side, const ServerChannel &exit, const ServerNode &player) const {
    // The names of such a player's channels say nothing about the side, so the speaker at the
    // other end of a link decides. A channel without a link to a device is heard on neither side,
    // and links to other programs don't count.
    if (player.linksItself)
        return std::ranges::any_of(_links, [&](const auto &entry) {
            const auto &[from, to] = entry.second;
            const auto speaker = _channels.find(to);
            return from == exit.id && speaker != _channels.end() && _nodes.contains(speaker->second.node) &&
                   isOnSide(side, speaker->second);
        });
    // The other speakers of a device only repeat the sound of the front ones, unless the sound has channels
    // for them.
    static const QStringList Others = {"FC", "SL", "SR", "RL", "RR", "RC"};
    return isOnSide(side, exit) && (player.hasSurround || !Others.contains(exit.name));
}

// Lists each pair of a channel and a side on which a program is heard. A channel in the middle
// gives two entries, one for each side.
std::vector<SoundGraph::Exit> SoundGraph::exits() const {
    std::vector<Exit> exits;
    for (const auto &[id, channel] : _channels) {
        const auto player = _players.find(channel.node);
        const AudioProgram *program = player == _players.end() ? nullptr : programOf(player->second);
        // The program is tested first because player may only be dereferenced if it was found, and
        // a program implies that.
        for (const size_t side : {0, 1})
            if (program && !channel.isEntry && isHeardOn(side, channel, player->second))
                exits.emplace_back(program, id, side);
    }
    return exits;
}

bool SoundGraph::setVolumes(const QString &device, const std::vector<float> &volumes) const {
    const ServerNode *node = this->node(device);
    if (!node)
        return false;
    const ServerCard *card = cardOf(*node);
    // A card remembers the volumes of each port, and may have controls for them.
    if (const CardPort *port = card ? card->port(node->part, node->records) : nullptr)
        card->use(*port, node->part, volumes);
    else
        node->setVolumes(volumes);
    // This means that the request was sent. The new volumes show up in describe() once the server
    // has reported them.
    return true;
}

// Returns false if the device is missing, has no card, or has no port of that name for its part.
bool SoundGraph::usePort(const QString &device, const QString &name) const {
    const ServerNode *node = this->node(device);
    const ServerCard *card = node ? cardOf(*node) : nullptr;
    // A missing node also has no card, so the node can be used after this check.
    if (!card)
        return false;
    const std::vector<const CardPort *> ports = card->ports(node->part, node->records);
    const auto port = std::ranges::find(ports, name, &CardPort::name);
    if (port == ports.end())
        return false;
    // The empty list leaves the volumes out of the request.
    card->use(**port, node->part, {});
    return true;
}

} // namespace platform
