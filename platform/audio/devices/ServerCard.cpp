/*
 * Follows one hardware device of the server and keeps two lists of its routes: those that its
 * parts can choose and those in use. info() stores the descriptive texts and requests the lists
 * that changed, and parameter() then receives one route per call and appends it. ports() and
 * port() search the lists, while use() only sends a request, so the lists show a new choice once
 * the server has reported it. The pointers that are returned lead into the vectors and hold only
 * until the next event changes them.
 */
#include "platform/audio/devices/ServerCard.h"

#include "platform/audio/devices/Parameters.h"

#include <algorithm>
#include <spa/param/route.h>
#include <spa/pod/parser.h>

namespace platform {

ServerCard::ServerCard(pw_registry *registry, uint32_t id, const spa_dict *, std::function<void()> changed) :
    ServerObject(registry, id, PW_TYPE_INTERFACE_Device, PW_VERSION_DEVICE), _changed(std::move(changed)) {
    static constexpr pw_device_events Events = {PW_VERSION_DEVICE_EVENTS, info, parameter};
    listen(Events);
}

void ServerCard::info(void *self, const pw_device_info *info) {
    auto *card = static_cast<ServerCard *>(self);
    if (info->change_mask & PW_DEVICE_CHANGE_MASK_PROPS) {
        card->maker = textOf(info->props, PW_KEY_DEVICE_VENDOR_NAME);
        card->model = textOf(info->props, PW_KEY_DEVICE_PRODUCT_NAME);
        card->connection = textOf(info->props, PW_KEY_DEVICE_BUS);
    }
    card->_changed();
    // The list is emptied before the request because parameter() only appends: without this, the
    // old routes would stay beside the new ones. Until the replies arrive, ports() or port() may
    // find nothing.
    card->readChanged(info->params, info->n_params, [card](uint32_t id) {
        if (id != SPA_PARAM_EnumRoute && id != SPA_PARAM_Route)
            return;
        (id == SPA_PARAM_Route ? card->_used : card->_ports).clear();
        pw_device_enum_params(card->proxy<pw_device>(), 0, id, 0, UINT32_MAX, nullptr);
    });
}

void ServerCard::parameter(void *self, int, uint32_t id, uint32_t, uint32_t, const spa_pod *value) {
    auto *card = static_cast<ServerCard *>(self);
    int32_t index = 0, part = -1;
    uint32_t direction = 0, availability = SPA_PARAM_AVAILABILITY_unknown;
    const char *name = "";
    const spa_pod *parts = nullptr, *properties = nullptr;
    const int result = spa_pod_parse_object(
        value, SPA_TYPE_OBJECT_ParamRoute, nullptr, SPA_PARAM_ROUTE_index, SPA_POD_Int(&index),
        SPA_PARAM_ROUTE_direction, SPA_POD_Id(&direction), SPA_PARAM_ROUTE_device, SPA_POD_OPT_Int(&part),
        SPA_PARAM_ROUTE_description, SPA_POD_OPT_String(&name), SPA_PARAM_ROUTE_devices,
        SPA_POD_OPT_Pod(&parts), SPA_PARAM_ROUTE_available, SPA_POD_OPT_Id(&availability),
        SPA_PARAM_ROUTE_props, SPA_POD_OPT_Pod(&properties));
    if (result < 0)
        return;

    CardPort port{
        index, direction == SPA_DIRECTION_INPUT, QString::fromUtf8(name), arrayOf<int32_t>(parts), {}, {}};
    // An unknown state leaves isPlugged empty, which differs from false, the state of a port that
    // is known to be unplugged.
    if (availability != SPA_PARAM_AVAILABILITY_unknown)
        port.isPlugged = availability == SPA_PARAM_AVAILABILITY_yes;
    if (id == SPA_PARAM_Route) {
        // A route in use applies to a single part, so this replaces the list of all parts that
        // could use it. Otherwise port() would find the route for parts that don't use it.
        port.parts = {part};
        if (const spa_pod_prop *volumes = spa_pod_find_prop(properties, nullptr, SPA_PROP_channelVolumes))
            port.volumes = arrayOf<float>(&volumes->value);
    }
    (id == SPA_PARAM_Route ? card->_used : card->_ports).push_back(std::move(port));
    card->_changed();
}

static std::vector<const CardPort *> select(const std::vector<CardPort> &ports, uint32_t part, bool isInput) {
    std::vector<const CardPort *> selected;
    for (const CardPort &port : ports)
        if (port.isInput == isInput && std::ranges::find(port.parts, int32_t(part)) != port.parts.end())
            selected.push_back(&port);
    return selected;
}

std::vector<const CardPort *> ServerCard::ports(uint32_t part, bool isInput) const {
    return select(_ports, part, isInput);
}

const CardPort *ServerCard::port(uint32_t part, bool isInput) const {
    const std::vector<const CardPort *> used = select(_used, part, isInput);
    return used.empty() ? nullptr : used.front();
}

void ServerCard::use(const CardPort &port, uint32_t part, const std::vector<float> &volumes) const {
    // Two builders are needed because the volumes are built as a whole object while the route is
    // still open. The finished object is then copied into the route.
    ParameterBuilder properties, route;
    spa_pod_frame frame;
    spa_pod_builder_push_object(&route, &frame, SPA_TYPE_OBJECT_ParamRoute, SPA_PARAM_Route);
    spa_pod_builder_add(&route, SPA_PARAM_ROUTE_index, SPA_POD_Int(port.index), SPA_PARAM_ROUTE_device,
                        SPA_POD_Int(int32_t(part)), SPA_PARAM_ROUTE_save, SPA_POD_Bool(true), 0);
    if (!volumes.empty())
        spa_pod_builder_add(&route, SPA_PARAM_ROUTE_props, SPA_POD_PodObject(properties.volumes(volumes)), 0);
    // The result lies in the buffer of the route builder, which therefore has to live until the
    // parameter is sent.
    const auto *parameter = static_cast<const spa_pod *>(spa_pod_builder_pop(&route, &frame));
    pw_device_set_param(proxy<pw_device>(), SPA_PARAM_Route, 0, parameter);
}

} // namespace platform
