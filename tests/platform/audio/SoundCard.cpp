/*
 * Implements the device interface of SPA and exports it to PipeWire, whose calls then arrive in
 * the static functions with the object as their data. A new listener is first told which
 * parameters exist; it can then ask for the routes, which tell() answers through emitted results.
 * Setting a route changes the port and volumes and announces the parameters again, so that the
 * server asks anew. The server holds the address of the device inside the object, so the object
 * must stay where it is.
 */
#include "tests/platform/audio/SoundCard.h"

#include "platform/audio/devices/Parameters.h"

#include <gtest/gtest.h>
#include <spa/monitor/utils.h>
#include <spa/param/route.h>
#include <spa/pod/parser.h>

using namespace platform;

SoundCard::SoundCard() : _loop(pw_thread_loop_new("card", nullptr)) {
    // The order is fixed by spa_device_methods: adding a listener, syncing, listing parameters and
    // setting one.
    static constexpr spa_device_methods Methods = {SPA_VERSION_DEVICE_METHODS, addListener, sync, tell, set};
    _device.iface = {SPA_TYPE_INTERFACE_Device, SPA_VERSION_DEVICE, {&Methods, this}};
    // set() relies on the route in use being the second entry, as it changes the flags at index 1.
    _parameters = {spa_param_info{.id = SPA_PARAM_EnumRoute, .flags = SPA_PARAM_INFO_READ},
                   spa_param_info{.id = SPA_PARAM_Route, .flags = SPA_PARAM_INFO_READWRITE}};
    // The list has to be ready before the export, after which listeners can be added.
    spa_hook_list_init(&_listeners);

    _context = pw_context_new(pw_thread_loop_get_loop(_loop), nullptr, 0);
    _core = pw_context_connect(_context, nullptr, 0);
    const std::array items = {SPA_DICT_ITEM_INIT(PW_KEY_MEDIA_CLASS, "Audio/Device"),
                              SPA_DICT_ITEM_INIT(PW_KEY_DEVICE_NAME, "card")};
    const spa_dict properties = SPA_DICT_INIT(items.data(), items.size());
    _proxy = pw_core_export(_core, SPA_TYPE_INTERFACE_Device, &properties, &_device, 0);
    pw_thread_loop_start(_loop);
}

SoundCard::~SoundCard() {
    // The thread has to stop first, as its callbacks use this object. After that the proxy goes
    // before the connection it belongs to, and the loop goes last.
    pw_thread_loop_stop(_loop);
    pw_proxy_destroy(_proxy);
    pw_context_destroy(_context);
    pw_thread_loop_destroy(_loop);
}

uint32_t SoundCard::id() const {
    // The loop's thread stores the number when the server's answer arrives, hence the lock. Until
    // then the result is SPA_ID_INVALID, so a caller may have to ask again.
    pw_thread_loop_lock(_loop);
    const uint32_t id = pw_proxy_get_bound_id(_proxy);
    pw_thread_loop_unlock(_loop);
    return id;
}

int SoundCard::addListener(void *data, spa_hook *hook, const spa_device_events *events, void *listener) {
    auto *self = static_cast<SoundCard *>(data);
    // Sets the earlier listeners aside, so that just the new one hears the introduction, and then
    // puts them back into the list.
    spa_hook_list others;
    spa_hook_list_isolate(&self->_listeners, &others, hook, events, listener);
    self->introduce();
    spa_hook_list_join(&self->_listeners, &others);
    return 0;
}

int SoundCard::sync(void *data, int sequence) {
    // Answers are emitted before the call that asks for them returns. By the time this sequence
    // number comes back, the earlier ones are complete.
    spa_device_emit_result(&static_cast<SoundCard *>(data)->_listeners, sequence, 0, 0, nullptr);
    return 0;
}

void SoundCard::introduce() {
    const std::array items = {SPA_DICT_ITEM_INIT(PW_KEY_DEVICE_VENDOR_NAME, "Maker"),
                              SPA_DICT_ITEM_INIT(PW_KEY_DEVICE_PRODUCT_NAME, "Model"),
                              SPA_DICT_ITEM_INIT(PW_KEY_DEVICE_BUS, "usb")};
    const spa_dict properties = SPA_DICT_INIT(items.data(), items.size());
    spa_device_info info = {};
    info.change_mask = SPA_DEVICE_CHANGE_MASK_PROPS | SPA_DEVICE_CHANGE_MASK_PARAMS;
    info.props = &properties;
    info.params = _parameters.data();
    info.n_params = _parameters.size();
    spa_device_emit_info(&_listeners, &info);
}

// A question that starts at 0 gets all there is in one go: the port in use for Route, both ports
// for EnumRoute. One that starts later finds nothing more. The wanted count and the filter are not
// looked at.
int SoundCard::tell(void *data, int sequence, uint32_t id, uint32_t first, uint32_t, const spa_pod *) {
    auto *self = static_cast<SoundCard *>(data);
    if (first > 0)
        return 0;
    if (id == SPA_PARAM_Route)
        self->tellPort(sequence, id, self->_port);
    for (int port = 0; id == SPA_PARAM_EnumRoute && port < 2; port++)
        self->tellPort(sequence, id, port);
    return 0;
}

void SoundCard::tellPort(int sequence, uint32_t id, int port) {
    const int part = 0;
    // The finished parameter lies in the memory of the route builder, so that has to live until
    // the result has been emitted.
    ParameterBuilder properties, route;
    auto *value = static_cast<spa_pod *>(spa_pod_builder_add_object(
        &route, SPA_TYPE_OBJECT_ParamRoute, id, SPA_PARAM_ROUTE_index, SPA_POD_Int(port),
        SPA_PARAM_ROUTE_direction, SPA_POD_Id(SPA_DIRECTION_OUTPUT), SPA_PARAM_ROUTE_device,
        SPA_POD_Int(part), SPA_PARAM_ROUTE_description, SPA_POD_String(port == 0 ? "Speakers" : "Headphones"),
        SPA_PARAM_ROUTE_available,
        SPA_POD_Id(port == 0 ? SPA_PARAM_AVAILABILITY_unknown : SPA_PARAM_AVAILABILITY_yes),
        SPA_PARAM_ROUTE_props, SPA_POD_PodObject(properties.volumes(_volumes)), SPA_PARAM_ROUTE_devices,
        SPA_POD_Array(sizeof(int), SPA_TYPE_Int, 1, &part)));
    // Each result carries its own index and the one to go on with, so port 0 is followed by 1.
    spa_result_device_params result = {id, uint32_t(port), uint32_t(port) + 1, value};
    spa_device_emit_result(&_listeners, sequence, 0, SPA_RESULT_TYPE_DEVICE_PARAMS, &result);
}

int SoundCard::set(void *data, uint32_t, uint32_t, const spa_pod *value) {
    auto *self = static_cast<SoundCard *>(data);
    const spa_pod *properties = nullptr;
    // The parser writes the index straight into the port in use. The properties are optional;
    // without them the volumes stay as they are.
    spa_pod_parse_object(value, SPA_TYPE_OBJECT_ParamRoute, nullptr, SPA_PARAM_ROUTE_index,
                         SPA_POD_Int(&self->_port), SPA_PARAM_ROUTE_props, SPA_POD_OPT_Pod(&properties));
    if (properties)
        self->_volumes =
            arrayOf<float>(&spa_pod_find_prop(properties, nullptr, SPA_PROP_channelVolumes)->value);
    // Listeners compare the flags to find out what has changed. Flipping this bit makes them
    // differ from last time, so the route is read again even though its access rights are the
    // same.
    self->_parameters[1].flags ^= SPA_PARAM_INFO_SERIAL;
    self->introduce();
    return 0;
}
