#include "helpers/units/View.h"

#include "helpers/units/Uris.h"

#include <cstdlib>
#include <dlfcn.h>
#include <limits>
#include <lv2/data-access/data-access.h>
#include <lv2/instance-access/instance-access.h>
#include <lv2/options/options.h>
#include <lv2/parameters/parameters.h>
#include <stdexcept>

// This header comes last, because it defines names such as Bool and None.
#include <X11/Xlib.h>

/// Returns a connection that is only used for asking about sizes of windows, or null if there is none.
static Display *display() {
    static Display *const display = [] {
        // The editor may already have closed a window.
        XSetErrorHandler([](Display *, XErrorEvent *) { return 0; });
        return XOpenDisplay(nullptr);
    }();
    return display;
}

/// Returns null if the unit has no view for X11.
static const LilvUI *uiOf(const Description &description, const LilvUIs *uis) {
    const Lilv<LilvNode> type = description.node(LV2_UI__X11UI);
    LILV_FOREACH(uis, i, uis)
    if (const LilvUI *ui = lilv_uis_get(uis, i); lilv_ui_is_a(ui, type.get()))
        return ui;
    return nullptr;
}

static std::string pathOf(const LilvNode *uri) {
    char *const path = lilv_file_uri_parse(lilv_node_as_uri(uri), nullptr);
    const std::string copy = path ? path : "";
    lilv_free(path);
    return copy;
}

/// The features of the host that are offered to a view.
class View::Features {
public:
    Features(View *view, Unit &unit, unsigned long window) :
        _rate(float(unit.rate())),
        _resize{view,
                [](LV2UI_Feature_Handle handle, int width, int height) {
                    static_cast<View *>(handle)->_size = {width, height};
                    return 0;
                }},
        _ports{&unit,
               [](LV2UI_Feature_Handle handle, const char *symbol) {
                   const auto port = static_cast<Unit *>(handle)->portNamed(symbol);
                   return port ? *port : LV2UI_INVALID_PORT_INDEX;
               }},
        _data{lilv_instance_get_descriptor(unit.instance())->extension_data},
        _features{{LV2_UI__parent, reinterpret_cast<void *>(window)},
                  {LV2_UI__resize, &_resize},
                  {LV2_UI__portMap, &_ports},
                  {LV2_UI__portSubscribe, &_subscribe},
                  {LV2_UI__touch, &_touch},
                  {LV2_UI__idleInterface, nullptr},
                  {LV2_UI_PREFIX "makeResident", nullptr},
                  {LV2_URID__map, Uris::map()},
                  {LV2_URID__unmap, Uris::unmap()},
                  {LV2_OPTIONS__options, _options},
                  {LV2_INSTANCE_ACCESS_URI, lilv_instance_get_handle(unit.instance())},
                  {LV2_DATA_ACCESS_URI, &_data}} {
        for (const LV2_Feature &feature : _features)
            _list.push_back(&feature);
        _list.push_back(nullptr);
    }

    const LV2_Feature *const *list() const { return _list.data(); }

private:
    static uint32_t subscribe(LV2UI_Feature_Handle, uint32_t, uint32_t, const LV2_Feature *const *) {
        return 0; // the view gets the values of all ports anyway
    }

    const float _rate, _updates = 30;
    LV2UI_Resize _resize;
    LV2UI_Port_Map _ports;
    LV2UI_Port_Subscribe _subscribe = {nullptr, subscribe, subscribe};
    LV2UI_Touch _touch = {nullptr, [](LV2UI_Feature_Handle, uint32_t, bool) {}};
    LV2_Extension_Data_Feature _data;
    LV2_Options_Option _options[3] = {{LV2_OPTIONS_INSTANCE, 0, Uris::number(LV2_PARAMETERS__sampleRate),
                                       sizeof(float), Uris::number(LV2_ATOM__Float), &_rate},
                                      {LV2_OPTIONS_INSTANCE, 0, Uris::number(LV2_UI__updateRate),
                                       sizeof(float), Uris::number(LV2_ATOM__Float), &_updates},
                                      {LV2_OPTIONS_INSTANCE, 0, 0, 0, 0, nullptr}};
    const LV2_Feature _features[12];
    std::vector<const LV2_Feature *> _list;
};

bool View::isThereFor(const Description &description) {
    const Lilv<LilvUIs> uis(lilv_plugin_get_uis(description.plugin()));
    return uis && uiOf(description, uis.get()) && display();
}

View::View(Unit &unit, unsigned long window) :
    _unit(unit),
    _features(std::make_unique<Features>(this, unit, window)),
    _shown(unit.parameters().size(), std::numeric_limits<double>::quiet_NaN()) {
    const Description &description = unit.description();
    const Lilv<LilvUIs> uis(lilv_plugin_get_uis(description.plugin()));
    const LilvUI *const ui = uis ? uiOf(description, uis.get()) : nullptr;
    if (!ui || !display())
        throw std::runtime_error("It has no view");
    load(description, ui);
    const auto written = [](LV2UI_Controller view, uint32_t port, uint32_t bytes, uint32_t protocol,
                            const void *buffer) {
        static_cast<View *>(view)->write(port, bytes, protocol, buffer);
    };
    _handle = _descriptor->instantiate(_descriptor, description.uri().toUtf8(),
                                       pathOf(lilv_ui_get_bundle_uri(ui)).c_str(), written, this, &_widget,
                                       _features->list());
    if (!_handle)
        throw std::runtime_error("Its view can't be shown");
    if (_descriptor->extension_data)
        _idle = static_cast<const LV2UI_Idle_Interface *>(_descriptor->extension_data(LV2_UI__idleInterface));
    _unit.onEvent = [this](uint32_t port, const LV2_Atom *atom) {
        if (_descriptor->port_event)
            _descriptor->port_event(_handle, port, uint32_t(sizeof *atom) + atom->size,
                                    Uris::number(LV2_ATOM__eventTransfer), atom);
    };
    showValues();
    findSize();
}

/// The library stays loaded, because some can't be unloaded.
void View::load(const Description &description, const LilvUI *ui) {
    void *const library = dlopen(pathOf(lilv_ui_get_binary_uri(ui)).c_str(), RTLD_NOW);
    const auto descriptorAt =
        library ? reinterpret_cast<LV2UI_DescriptorFunction>(dlsym(library, "lv2ui_descriptor")) : nullptr;
    const std::string uri = lilv_node_as_uri(lilv_ui_get_uri(ui));
    for (uint32_t i = 0; descriptorAt && (_descriptor = descriptorAt(i)) && uri != _descriptor->URI;)
        i++;
    if (!_descriptor)
        throw std::runtime_error("The view of " + description.name().toStdString() + " can't be loaded");
}

View::~View() {
    _unit.onEvent = {};
    if (_handle)
        _descriptor->cleanup(_handle);
}

bool View::idle() {
    showValues();
    if (_idle && _idle->idle(_handle) != 0)
        return false;
    findSize();
    return true;
}

void View::write(uint32_t port, uint32_t bytes, uint32_t protocol, const void *buffer) {
    if (protocol == Uris::number(LV2_ATOM__eventTransfer)) {
        _unit.sendEvent(port, static_cast<const LV2_Atom *>(buffer));
    } else if (const auto parameter = _unit.parameterOf(port);
               protocol == 0 && parameter && bytes == sizeof(float)) {
        _unit.setValue(*parameter, double(*static_cast<const float *>(buffer)));
        _shown[*parameter] = _unit.value(*parameter);
    }
}

void View::showValues() {
    for (size_t i = 0; i < _shown.size() && _descriptor->port_event; i++)
        if (const auto port = _unit.portOf(i); port && _shown[i] != _unit.value(i)) {
            _shown[i] = _unit.value(i);
            const auto value = float(_shown[i]);
            _descriptor->port_event(_handle, *port, sizeof value, 0, &value);
        }
}

/// Some views report their size, others only have a window with a size.
void View::findSize() {
    Window root;
    int x, y;
    unsigned width = 0, height = 0, border, depth;
    if (!XGetGeometry(display(), reinterpret_cast<Window>(_widget), &root, &x, &y, &width, &height, &border,
                      &depth))
        return;
    const auto size = QSize(int(width), int(height));
    if (size != std::exchange(_windowSize, size) || _size.isEmpty())
        _size = size;
}
