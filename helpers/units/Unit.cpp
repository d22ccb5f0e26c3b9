#include "helpers/units/Unit.h"

#include "helpers/units/Uris.h"

#include <algorithm>
#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <cstring>
#include <lv2/atom/util.h>
#include <lv2/buf-size/buf-size.h>
#include <lv2/core/lv2.h>
#include <lv2/log/log.h>
#include <lv2/options/options.h>
#include <lv2/parameters/parameters.h>
#include <lv2/patch/patch.h>
#include <lv2/presets/presets.h>
#include <lv2/state/state.h>
#include <stdexcept>

using platform::UnitParameter;
using Type = Description::Port::Type;

/// What a port for messages gets that doesn't say how much it needs.
static constexpr uint32_t SequenceBytes = 1 << 16;

static int print(LV2_Log_Handle, LV2_URID, const char *format, va_list arguments) {
    return vfprintf(stderr, format, arguments);
}

static int printWithDots(LV2_Log_Handle handle, LV2_URID type, const char *format, ...) {
    va_list arguments;
    va_start(arguments, format);
    const int written = print(handle, type, format, arguments);
    va_end(arguments);
    return written;
}

/// What the editor offers to a unit.
class Unit::Features {
public:
    Features(Unit *unit, double rate) :
        _rate(float(rate)),
        _schedule{unit, [](LV2_Worker_Schedule_Handle handle, uint32_t size, const void *data) {
                      return static_cast<Unit *>(handle)->schedule(size, data);
                  }} {}

    const LV2_Feature *const *list() const { return _list; }
    bool has(const QString &uri) const {
        return uri == LV2_CORE__hardRTCapable ||
               std::any_of(_features, std::end(_features),
                           [&](const LV2_Feature &feature) { return uri == feature.URI; });
    }

private:
    template <class T> static LV2_Options_Option option(const char *key, const char *type, const T *value) {
        return {LV2_OPTIONS_INSTANCE, 0, Uris::number(key), sizeof *value, Uris::number(type), value};
    }

    const float _rate;
    const int _frames = Frames, _bytes = SequenceBytes;
    const LV2_Options_Option _options[6] = {option(LV2_PARAMETERS__sampleRate, LV2_ATOM__Float, &_rate),
                                            option(LV2_BUF_SIZE__minBlockLength, LV2_ATOM__Int, &_frames),
                                            option(LV2_BUF_SIZE__maxBlockLength, LV2_ATOM__Int, &_frames),
                                            option(LV2_BUF_SIZE__nominalBlockLength, LV2_ATOM__Int, &_frames),
                                            option(LV2_BUF_SIZE__sequenceSize, LV2_ATOM__Int, &_bytes),
                                            {LV2_OPTIONS_INSTANCE, 0, 0, 0, 0, nullptr}};
    LV2_Worker_Schedule _schedule;
    LV2_Log_Log _log = {nullptr, printWithDots, print};
    const LV2_Feature _features[10] = {{LV2_URID__map, Uris::map()},
                                       {LV2_URID__unmap, Uris::unmap()},
                                       {LV2_OPTIONS__options, const_cast<LV2_Options_Option *>(_options)},
                                       {LV2_WORKER__schedule, &_schedule},
                                       {LV2_LOG__log, &_log},
                                       {LV2_BUF_SIZE__boundedBlockLength, nullptr},
                                       {LV2_BUF_SIZE__fixedBlockLength, nullptr},
                                       {LV2_BUF_SIZE__powerOf2BlockLength, nullptr},
                                       {LV2_STATE__loadDefaultState, nullptr},
                                       {LV2_CORE__inPlaceBroken, nullptr}};
    const LV2_Feature *const _list[11] = {&_features[0], &_features[1], &_features[2], &_features[3],
                                          &_features[4], &_features[5], &_features[6], &_features[7],
                                          &_features[8], &_features[9], nullptr};
};

Unit::Unit(const Description &description, double rate) :
    _description(description), _rate(rate), _features(std::make_unique<Features>(this, rate)) {
    for (const QString &feature : description.requiredFeatures())
        if (!_features->has(feature))
            throw std::runtime_error("It needs " + feature.toStdString());
    for (const Description::Port &port : description.ports(rate)) {
        Port &added = _all.emplace_back(Port{.description = port});
        if (port.type == Type::Control) {
            added.value = float(port.parameter.standard);
            _ports.push_back(uint32_t(_all.size() - 1));
            _parameters.push_back(port.parameter);
        } else if (port.type == Type::Atom) {
            added.events.resize(std::max(port.bytes, SequenceBytes) / sizeof(uint64_t));
        } else {
            added.samples.resize(Frames);
        }
    }
    for (const auto &[uri, file] : description.files())
        _parameters.push_back(file);
    _files.resize(_parameters.size() - _ports.size());
    instantiate();
    _firstState = _state = state();
}

Unit::~Unit() { end(); }

void Unit::end() {
    if (!_instance)
        return;
    lilv_instance_deactivate(_instance);
    lilv_instance_free(std::exchange(_instance, nullptr));
}

void Unit::instantiate() {
    _instance = lilv_plugin_instantiate(_description.plugin(), _rate, _features->list());
    if (!_instance)
        throw std::runtime_error("It can't be loaded");
    _worker = static_cast<const LV2_Worker_Interface *>(
        lilv_instance_get_extension_data(_instance, LV2_WORKER__interface));
    for (uint32_t i = 0; i < _all.size(); i++) {
        Port &port = _all[i];
        lilv_instance_connect_port(_instance, i,
                                   port.description.type == Type::Control ? &port.value
                                   : port.description.type == Type::Atom
                                       ? static_cast<void *>(port.events.data())
                                       : port.samples.data());
    }
    lilv_instance_activate(_instance);
}

int64_t Unit::latencyNow() const {
    const double most = 60 * _rate; // more is no answer
    for (const Port &port : _all)
        if (port.description.isLatency && port.value > 0 && port.value < most)
            return std::lround(port.value);
    return 0;
}

int64_t Unit::measuredLatency() {
    if (std::ranges::none_of(_all, [](const Port &port) { return port.description.isLatency; }))
        return 0;
    float silence[2][Frames] = {};
    run(silence);
    const int64_t latency = latencyNow();
    // What it has heard now must not change the first sound.
    const QByteArray state = _state;
    end();
    instantiate();
    _state = _firstState;
    restore(state);
    return latency;
}

std::vector<float *> Unit::sound(bool isInput) {
    std::vector<float *> sound;
    for (Port &port : _all)
        if (port.description.type == Type::Audio && port.description.isInput == isInput &&
            !port.description.isSideChain)
            sound.push_back(port.samples.data());
    return sound;
}

void Unit::run(Block block) {
    const std::vector<float *> inputs = sound(true), outputs = sound(false);
    const bool isStereo = std::max(inputs.size(), outputs.size()) > 1;
    for (size_t i = 0; i < inputs.size(); i++)
        std::copy_n(block[i], Frames, inputs[i]);
    if (isStereo && inputs.size() == 1)
        for (uint32_t i = 0; i < Frames; i++)
            inputs[0][i] = (block[0][i] + block[1][i]) / 2;
    for (Port &port : _all)
        if (port.description.type == Type::Atom)
            beginEvents(port);

    deliverAnswers(); // of what it wanted done when its settings were restored
    lilv_instance_run(_instance, Frames);
    deliverAnswers();
    if (_worker && _worker->end_run)
        _worker->end_run(lilv_instance_get_handle(_instance));

    for (size_t i = 0; i < outputs.size(); i++)
        std::copy_n(outputs[i], Frames, block[i]);
    if (isStereo && outputs.size() == 1)
        std::copy_n(outputs[0], Frames, block[1]);
    for (uint32_t i = 0; i < _all.size(); i++) {
        Port &port = _all[i];
        if (port.description.type == Type::Atom && !port.description.isInput)
            tellEvents(i, port);
        if (port.description.parameter.kind == UnitParameter::Kind::Trigger)
            port.value = float(port.description.parameter.standard);
    }
}

/// Work may ask for more work.
void Unit::deliverAnswers() {
    while (!_answers.empty())
        for (const std::vector<std::byte> &answer : std::exchange(_answers, {}))
            _worker->work_response(lilv_instance_get_handle(_instance), uint32_t(answer.size()),
                                   answer.data());
}

LV2_Worker_Status Unit::schedule(uint32_t size, const void *data) {
    if (!_worker)
        return LV2_WORKER_ERR_UNKNOWN;
    const auto respond = [](LV2_Worker_Respond_Handle handle, uint32_t size, const void *data) {
        const auto *bytes = static_cast<const std::byte *>(data);
        static_cast<Unit *>(handle)->_answers.emplace_back(bytes, bytes + size);
        return LV2_WORKER_SUCCESS;
    };
    return _worker->work(lilv_instance_get_handle(_instance), respond, this, size, data);
}

std::optional<uint32_t> Unit::portOf(size_t parameter) const {
    return parameter < _ports.size() ? std::optional(_ports[parameter]) : std::nullopt;
}

std::optional<uint32_t> Unit::portNamed(const char *symbol) const {
    const Lilv<LilvNode> name(lilv_new_string(_description.lilvWorld(), symbol));
    const LilvPort *const port = lilv_plugin_get_port_by_symbol(_description.plugin(), name.get());
    return port ? std::optional(lilv_port_get_index(_description.plugin(), port)) : std::nullopt;
}

std::optional<size_t> Unit::parameterOf(uint32_t port) const {
    const auto found = std::ranges::find(_ports, port);
    return found == _ports.end() ? std::optional<size_t>() : size_t(found - _ports.begin());
}

double Unit::value(size_t parameter) const {
    return parameter < _ports.size() ? double(_all[_ports[parameter]].value) : 0;
}

void Unit::setValue(size_t parameter, double value) {
    if (parameter < _ports.size() && _all[_ports[parameter]].description.isInput && std::isfinite(value))
        _all[_ports[parameter]].value = float(value);
}

QVariantList Unit::values() const {
    QVariantList values;
    for (size_t i = 0; i < _ports.size(); i++)
        values.append(value(i));
    for (const QString &file : _files)
        values.append(file);
    return values;
}

void Unit::setFile(size_t parameter, const QString &path) {
    if (parameter < _ports.size() || parameter >= _parameters.size())
        return;
    _files[parameter - _ports.size()] = path;
    const QByteArray bytes = path.toUtf8();
    sendMessage(LV2_PATCH__Set, [&](LV2_Atom_Forge &forge) {
        lv2_atom_forge_key(&forge, Uris::number(LV2_PATCH__property));
        lv2_atom_forge_urid(&forge, Uris::number(_parameters[parameter].symbol.toUtf8()));
        lv2_atom_forge_key(&forge, Uris::number(LV2_PATCH__value));
        lv2_atom_forge_path(&forge, bytes, uint32_t(bytes.size()));
    });
}

void Unit::askForFiles() {
    if (!_files.empty())
        sendMessage(LV2_PATCH__Get, [](LV2_Atom_Forge &) {});
}

void Unit::sendMessage(const char *type, const std::function<void(LV2_Atom_Forge &)> &write) {
    const auto port = std::ranges::find_if(
        _all, [](const Port &port) { return port.description.isInput && port.description.takesMessages; });
    if (port == _all.end())
        return;
    std::vector<uint64_t> memory(SequenceBytes / sizeof(uint64_t));
    LV2_Atom_Forge forge;
    lv2_atom_forge_init(&forge, Uris::map());
    lv2_atom_forge_set_buffer(&forge, reinterpret_cast<uint8_t *>(memory.data()), SequenceBytes);
    LV2_Atom_Forge_Frame frame;
    lv2_atom_forge_object(&forge, &frame, 0, Uris::number(type));
    write(forge);
    lv2_atom_forge_pop(&forge, &frame);
    sendEvent(uint32_t(port - _all.begin()), reinterpret_cast<const LV2_Atom *>(memory.data()));
}

void Unit::sendEvent(uint32_t port, const LV2_Atom *atom) {
    if (port >= _all.size() || _all[port].description.type != Type::Atom)
        return;
    std::vector<uint64_t> &waiting = _all[port].waiting;
    const size_t start = waiting.size(), bytes = lv2_atom_total_size(atom);
    waiting.resize(start + lv2_atom_pad_size(uint32_t(bytes)) / sizeof(uint64_t));
    memcpy(&waiting[start], atom, bytes);
}

void Unit::beginEvents(Port &port) {
    const uint32_t bytes = uint32_t(port.events.size() * sizeof(uint64_t));
    auto *const sequence = reinterpret_cast<LV2_Atom_Sequence *>(port.events.data());
    if (!port.description.isInput) {
        sequence->atom = {bytes - uint32_t(sizeof(LV2_Atom)), Uris::number(LV2_ATOM__Chunk)};
        return;
    }
    sequence->atom.type = Uris::number(LV2_ATOM__Sequence);
    sequence->body = {};
    lv2_atom_sequence_clear(sequence);
    _stateChanged |= !port.waiting.empty();
    size_t done = 0;
    while (done < port.waiting.size()) {
        const auto *const atom = reinterpret_cast<const LV2_Atom *>(&port.waiting[done]);
        const uint32_t padded = lv2_atom_pad_size(lv2_atom_total_size(atom));
        if (sequence->atom.size + sizeof(LV2_Atom) + sizeof(double) + padded > bytes)
            break; // comes with the next block
        LV2_Atom_Event *const event = lv2_atom_sequence_end(&sequence->body, sequence->atom.size);
        event->time.frames = 0;
        memcpy(&event->body, atom, lv2_atom_total_size(atom));
        sequence->atom.size += uint32_t(sizeof(event->time)) + padded;
        done += padded / sizeof(uint64_t);
    }
    // One that never fits is lost.
    port.waiting.erase(port.waiting.begin(),
                       done == 0 ? port.waiting.end() : port.waiting.begin() + ptrdiff_t(done));
}

void Unit::tellEvents(uint32_t index, const Port &port) {
    const auto *const sequence = reinterpret_cast<const LV2_Atom_Sequence *>(port.events.data());
    if (sequence->atom.type != Uris::number(LV2_ATOM__Sequence))
        return;
    LV2_ATOM_SEQUENCE_FOREACH(sequence, event) {
        note(&event->body);
        if (onEvent)
            onEvent(index, &event->body);
    }
}

/// A unit says which files it works with, and that it would be kept otherwise now.
void Unit::note(const LV2_Atom *message) {
    const auto *const object = reinterpret_cast<const LV2_Atom_Object *>(message);
    if (message->type != Uris::number(LV2_ATOM__Object))
        return;
    if (object->body.otype == Uris::number(LV2_STATE_PREFIX "StateChanged"))
        _stateChanged = true;
    if (object->body.otype == Uris::number(LV2_PATCH__Set)) {
        const LV2_Atom *property = nullptr, *value = nullptr;
        lv2_atom_object_get(object, Uris::number(LV2_PATCH__property), &property,
                            Uris::number(LV2_PATCH__value), &value, 0);
        if (property && value && property->type == Uris::number(LV2_ATOM__URID))
            noteFile(reinterpret_cast<const LV2_Atom_URID *>(property)->body, value);
    } else if (object->body.otype == Uris::number(LV2_PATCH__Put)) {
        const LV2_Atom *body = nullptr;
        lv2_atom_object_get(object, Uris::number(LV2_PATCH__body), &body, 0);
        if (body && body->type == Uris::number(LV2_ATOM__Object))
            LV2_ATOM_OBJECT_FOREACH(reinterpret_cast<const LV2_Atom_Object *>(body), entry) {
                noteFile(entry->key, &entry->value);
            }
    }
}

void Unit::noteFile(uint32_t property, const LV2_Atom *value) {
    if (value->type != Uris::number(LV2_ATOM__Path))
        return;
    const auto *const text = static_cast<const char *>(LV2_ATOM_BODY_CONST(value));
    for (size_t i = 0; i < _files.size(); i++)
        if (Uris::number(_parameters[_ports.size() + i].symbol.toUtf8()) == property)
            _files[i] = QString::fromUtf8(text, qsizetype(strnlen(text, value->size)));
}

QByteArray Unit::state() const {
    const Lilv<LilvState> state(lilv_state_new_from_instance(
        _description.plugin(), _instance, Uris::map(), nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
        LV2_STATE_IS_POD | LV2_STATE_IS_PORTABLE, _features->list()));
    return state ? textOf(state.get()) : QByteArray();
}

QByteArray Unit::textOf(const LilvState *state) const {
    if (lilv_state_get_num_properties(state) == 0)
        return {};
    char *const text = lilv_state_to_string(_description.lilvWorld(), Uris::map(), Uris::unmap(), state,
                                            "urn:velmora:state", nullptr);
    const QByteArray bytes(text);
    lilv_free(text);
    return bytes;
}

void Unit::restore(const QByteArray &state) {
    if (state == _state)
        return;
    _state = state;
    const Lilv<LilvState> parsed(
        lilv_state_new_from_string(_description.lilvWorld(), Uris::map(), state.constData()));
    if (parsed)
        lilv_state_restore(parsed.get(), _instance, nullptr, nullptr, 0, _features->list());
    askForFiles();
}

QVariantMap Unit::settingsWith(const QVariantMap &values, const QByteArray &state) const {
    QVariantMap settings = {{"uri", _description.uri()}, {"values", values}};
    if (!state.isEmpty())
        settings["state"] = state;
    return settings;
}

QVariantMap Unit::settings() {
    QVariantMap values;
    for (const Port &port : _all)
        if (port.description.type == Type::Control && port.description.isInput &&
            port.description.parameter.kind != UnitParameter::Kind::Trigger)
            values[port.description.parameter.symbol] = double(port.value);
    _state = state();
    return settingsWith(values, _state);
}

void Unit::setSettings(const QVariantMap &settings) {
    restore(settings.contains("state") ? settings["state"].toByteArray() : _firstState);
    const QVariantMap values = settings["values"].toMap();
    for (size_t i = 0; i < _ports.size(); i++)
        setValue(i, values.value(_parameters[i].symbol, _parameters[i].standard).toDouble());
}

QVariantList Unit::presets() const {
    LilvWorld *const world = _description.lilvWorld();
    const Lilv<LilvNodes> presets(
        lilv_plugin_get_related(_description.plugin(), _description.node(LV2_PRESETS__Preset).get()));
    QVariantList list;
    LILV_FOREACH(nodes, i, presets.get()) {
        const LilvNode *const preset = lilv_nodes_get(presets.get(), i);
        lilv_world_load_resource(world, preset);
        const Lilv<LilvState> state(lilv_state_new_from_world(world, Uris::map(), preset));
        if (!state || !lilv_state_get_label(state.get()))
            continue;
        QVariantMap values;
        lilv_state_emit_port_values(state.get(), addValue, &values);
        list.append(QVariantMap{{"name", QString::fromUtf8(lilv_state_get_label(state.get()))},
                                {"value", settingsWith(values, textOf(state.get()))}});
    }
    return list;
}

void Unit::addValue(const char *symbol, void *values, const void *value, uint32_t, uint32_t type) {
    double number = 0;
    if (type == Uris::number(LV2_ATOM__Float))
        number = double(*static_cast<const float *>(value));
    else if (type == Uris::number(LV2_ATOM__Double))
        number = *static_cast<const double *>(value);
    else if (type == Uris::number(LV2_ATOM__Int) || type == Uris::number(LV2_ATOM__Bool))
        number = *static_cast<const int32_t *>(value);
    else if (type == Uris::number(LV2_ATOM__Long))
        number = double(*static_cast<const int64_t *>(value));
    else
        return;
    (*static_cast<QVariantMap *>(values))[QString::fromUtf8(symbol)] = number;
}
