/*
 * Follows one port of a node and keeps the delay that the server reports for it. The constructor
 * takes the fixed facts from the registry's properties, info() requests the latency when it has
 * changed, and parameter() stores the reply for the device's side and calls _changed.
 */
#include "platform/audio/devices/ServerChannel.h"

#include <spa/param/latency-utils.h>

namespace platform {

ServerChannel::ServerChannel(pw_registry *registry, uint32_t id, const spa_dict *properties,
                             std::function<void()> changed) :
    ServerObject(registry, id, PW_TYPE_INTERFACE_Port, PW_VERSION_PORT),
    node(idOf(properties, PW_KEY_NODE_ID)),
    isEntry(textOf(properties, PW_KEY_PORT_DIRECTION) == "in"),
    number(idOf(properties, PW_KEY_PORT_ID)),
    name(textOf(properties, PW_KEY_AUDIO_CHANNEL)),
    _changed(std::move(changed)) {
    static constexpr pw_port_events Events = {PW_VERSION_PORT_EVENTS, info, parameter};
    listen(Events);
}

void ServerChannel::info(void *self, const pw_port_info *info) {
    auto *channel = static_cast<ServerChannel *>(self);
    channel->readChanged(info->params, info->n_params, [channel](uint32_t id) {
        if (id == SPA_PARAM_Latency)
            pw_port_enum_params(channel->proxy<pw_port>(), 0, id, 0, UINT32_MAX, nullptr);
    });
}

void ServerChannel::parameter(void *self, int, uint32_t id, uint32_t, uint32_t, const spa_pod *value) {
    auto *channel = static_cast<ServerChannel *>(self);
    // The parameter contains a delay for each side of the channel.
    const spa_direction deviceSide = channel->isEntry ? SPA_DIRECTION_INPUT : SPA_DIRECTION_OUTPUT;
    spa_latency_info latency;
    // The order matters: latency has no values until it has been parsed, so its direction may be
    // read only after that.
    if (id != SPA_PARAM_Latency || spa_latency_parse(value, &latency) < 0 || latency.direction != deviceSide)
        return;
    // The upper limits are taken, so the delay is the longest one that the server expects.
    channel->delay = {latency.max_quantum, int32_t(latency.max_rate), int64_t(latency.max_ns)};
    channel->_changed();
}

} // namespace platform
