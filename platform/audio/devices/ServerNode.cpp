/*
 * Follows a node, which is either a device or the sound of a program. The static tests sort nodes
 * by their properties before an object exists. After that, info() stores the general facts and
 * requests the parameters that changed, and parameter() handles the replies one at a time. The
 * current format sets the rate, the bits and hasSurround, while each possible format adds to the
 * ranges that canRunAt() searches. setVolumes() only sends a request, and the field volumes
 * follows when the server reports them.
 */
#include "platform/audio/devices/ServerNode.h"

#include "platform/audio/devices/Parameters.h"

#include <QRegularExpression>
#include <algorithm>
#include <spa/debug/types.h>
#include <spa/param/audio/format.h>
#include <spa/param/audio/type-info.h>

namespace platform {

constexpr std::array OutputClasses = {"Audio/Sink", "Audio/Duplex"};
// "Audio/Duplex" is in both lists, so such a node both plays and records.
constexpr std::array InputClasses = {"Audio/Source", "Audio/Source/Virtual", "Audio/Duplex"};

static bool isOneOf(const spa_dict *properties, std::span<const char *const> classes) {
    return std::ranges::find(classes, textOf(properties, PW_KEY_MEDIA_CLASS)) != classes.end();
}

bool ServerNode::isDevice(const spa_dict *properties) {
    return isOneOf(properties, OutputClasses) || isOneOf(properties, InputClasses);
}

bool ServerNode::isPlayer(const spa_dict *properties) {
    return textOf(properties, PW_KEY_MEDIA_CLASS) == "Stream/Output/Audio" || isStudio(properties);
}

bool ServerNode::isStudio(const spa_dict *properties) {
    return !spa_dict_lookup(properties, PW_KEY_MEDIA_CLASS) &&
           textOf(properties, PW_KEY_MEDIA_CATEGORY) == "Duplex" &&
           textOf(properties, PW_KEY_MEDIA_ROLE) == "DSP";
}

ServerNode::ServerNode(pw_registry *registry, uint32_t id, const spa_dict *properties,
                       std::function<void()> changed) :
    ServerObject(registry, id, PW_TYPE_INTERFACE_Node, PW_VERSION_NODE),
    name(textOf(properties, PW_KEY_NODE_NAME)),
    serial(textOf(properties, PW_KEY_OBJECT_SERIAL).toULongLong()),
    card(idOf(properties, PW_KEY_DEVICE_ID)),
    client(idOf(properties, PW_KEY_CLIENT_ID)),
    plays(isOneOf(properties, OutputClasses)),
    records(isOneOf(properties, InputClasses)),
    linksItself(isStudio(properties)),
    _changed(std::move(changed)) {
    static constexpr pw_node_events Events = {PW_VERSION_NODE_EVENTS, info, parameter};
    listen(Events);
}

void ServerNode::info(void *self, const pw_node_info *info) {
    auto *node = static_cast<ServerNode *>(self);
    // These counts may be ahead of the channels that the registry has announced. SoundGraph
    // compares them to find out whether the channels are complete.
    node->entries = info->n_input_ports;
    node->exits = info->n_output_ports;
    if (info->change_mask & PW_NODE_CHANGE_MASK_PROPS) {
        node->description = textOf(info->props, PW_KEY_NODE_DESCRIPTION);
        node->part = idOf(info->props, "card.profile.device");
        // Only the presence of a link group counts, not its value.
        node->passesOn = spa_dict_lookup(info->props, PW_KEY_NODE_LINK_GROUP);
    }
    node->_changed();
    node->readChanged(info->params, info->n_params, [node](uint32_t id) {
        // Old values are dropped before the request. parameter() appends to _rates, so outdated
        // ranges would otherwise remain, and the rate and bits are 0 until a format arrives.
        // Volumes need no reset, since each reply replaces the whole list.
        if (id == SPA_PARAM_Format)
            node->rate = node->bits = 0;
        else if (id == SPA_PARAM_EnumFormat)
            node->_rates.clear();
        else if (id != SPA_PARAM_Props)
            return;
        pw_node_enum_params(node->proxy<pw_node>(), 0, id, 0, UINT32_MAX, nullptr);
    });
}

static int bitsOf(const spa_pod *format) {
    const spa_pod_prop *property = spa_pod_find_prop(format, nullptr, SPA_FORMAT_AUDIO_format);
    uint32_t samples = SPA_AUDIO_FORMAT_UNKNOWN;
    if (!property || spa_pod_get_id(&property->value, &samples) < 0)
        return 0;
    // The first run of digits counts, so "F32LE" gives 32. A name without digits gives 0.
    const QString name = spa_debug_type_find_short_name(spa_type_audio_format, samples);
    static const QRegularExpression Bits("\\d+");
    return Bits.match(name).captured().toInt(); // returns 24 for "S24_32LE"
}

static int channelsOf(const spa_pod *format) {
    const spa_pod_prop *property = spa_pod_find_prop(format, nullptr, SPA_FORMAT_AUDIO_channels);
    int32_t channels = 0;
    uint32_t count, choice;
    if (property) // a stream's format may be a choice with a single value
        spa_pod_get_int(spa_pod_get_values(&property->value, &count, &choice), &channels);
    // The result is 0 if the format has no number of channels, which then doesn't count as
    // surround.
    return channels;
}

void ServerNode::parameter(void *self, int, uint32_t id, uint32_t, uint32_t, const spa_pod *value) {
    auto *node = static_cast<ServerNode *>(self);
    if (id == SPA_PARAM_Props) {
        if (const spa_pod_prop *volumes = spa_pod_find_prop(value, nullptr, SPA_PROP_channelVolumes))
            node->volumes = arrayOf<float>(&volumes->value);
    } else if (const spa_pod_prop *rate = spa_pod_find_prop(value, nullptr, SPA_FORMAT_AUDIO_rate)) {
        uint32_t count, choice;
        const spa_pod *values = spa_pod_get_values(&rate->value, &count, &choice);
        // The type has to be checked before the body is read as integers, and the count before the
        // first value is used.
        if (SPA_POD_TYPE(values) != SPA_TYPE_Int || count == 0)
            return;
        const std::span rates(static_cast<const int32_t *>(SPA_POD_BODY_CONST(values)), count);
        if (id == SPA_PARAM_Format) {
            node->rate = rates[0];
            node->bits = bitsOf(value);
            node->hasSurround = channelsOf(value) > 2;
        } else {
            node->addRates(choice, rates);
        }
    }
    node->_changed();
}

// Stores each possible rate as a range. A range of 48000, 44100, 192000 becomes the pair 44100 to
// 192000, so canRunAt(96000) is true. A list of 48000, 44100, 48000 becomes three pairs of equal
// numbers, so 96000 is refused, and the repeated default does no harm. The size of a step is
// ignored.
void ServerNode::addRates(uint32_t choice, std::span<const int32_t> rates) {
    // The first value is the default.
    if ((choice == SPA_CHOICE_Range || choice == SPA_CHOICE_Step) && rates.size() > 2)
        _rates.emplace_back(rates[1], rates[2]);
    else
        for (const int32_t rate : rates)
            _rates.emplace_back(rate, rate);
}

// Both ends of a range are included. The result is false for every rate until the first formats
// have arrived.
bool ServerNode::canRunAt(int rate) const {
    const auto holds = [rate](const auto &range) { return range.first <= rate && rate <= range.second; };
    return std::ranges::any_of(_rates, holds);
}

void ServerNode::setVolumes(const std::vector<float> &volumes) const {
    ParameterBuilder properties;
    pw_node_set_param(proxy<pw_node>(), SPA_PARAM_Props, 0, properties.volumes(volumes));
}

} // namespace platform
