/*
 * Hosts one LV2 instance and keeps the memory to which its ports are connected. The constructor
 * sorts ports into controls, messages and samples; run() then copies a block in, delivers waiting
 * messages, runs the instance, hands over the results of its work and copies the sound back out.
 * Parameters are numbered with the control ports first and the files after them, and the methods
 * that take an index rely on that. Settings consist of control values and a saved state, which is
 * restored only if it differs from the last one saved or restored. Changed values and messages
 * take effect with the next block.
 */
#include "helpers/units/Unit.h"

#include "helpers/units/UnitState.h"
#include "helpers/units/Uris.h"

#include <algorithm>
#include <cmath>
#include <cstdarg>
#include <cstdio>
#include <lv2/buf-size/buf-size.h>
#include <lv2/core/lv2.h>
#include <lv2/log/log.h>
#include <lv2/options/options.h>
#include <lv2/parameters/parameters.h>
#include <lv2/state/state.h>
#include <stdexcept>

using platform::UnitParameter;
using Type = Description::Port::Type;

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

/// The features of the host that are offered to a unit.
class Unit::Features {
public:
    // The unit is the handle that comes back to the lambda, which captures nothing because LV2
    // expects a plain function pointer. Only the pointer is stored here, as the unit is still
    // being constructed.
    Features(Unit *unit, double rate) :
        _rate(float(rate)),
        _schedule{unit, [](LV2_Worker_Schedule_Handle handle, uint32_t size, const void *data) {
                      return static_cast<Unit *>(handle)->schedule(size, data);
                  }} {}

    const LV2_Feature *const *list() const { return _list; }
    // hardRTCapable needs no data from the host, so it counts as present without being in the
    // list.
    bool has(const QString &uri) const {
        return uri == LV2_CORE__hardRTCapable ||
               std::any_of(_features, std::end(_features),
                           [&](const LV2_Feature &feature) { return uri == feature.URI; });
    }

private:
    // The option keeps the pointer and not the value, so the value must live as long as the
    // instance. That is why the rate and the sizes are members.
    template <class T> static LV2_Options_Option option(const char *key, const char *type, const T *value) {
        return {LV2_OPTIONS_INSTANCE, 0, Uris::number(key), sizeof *value, Uris::number(type), value};
    }

    const float _rate;
    const int _frames = Frames, _bytes = MessagePort::LeastBytes;
    // The least, greatest and nominal lengths are equal because run() passes exactly 512 frames
    // each time. The entry of zeros ends the array.
    const LV2_Options_Option _options[6] = {option(LV2_PARAMETERS__sampleRate, LV2_ATOM__Float, &_rate),
                                            option(LV2_BUF_SIZE__minBlockLength, LV2_ATOM__Int, &_frames),
                                            option(LV2_BUF_SIZE__maxBlockLength, LV2_ATOM__Int, &_frames),
                                            option(LV2_BUF_SIZE__nominalBlockLength, LV2_ATOM__Int, &_frames),
                                            option(LV2_BUF_SIZE__sequenceSize, LV2_ATOM__Int, &_bytes),
                                            {LV2_OPTIONS_INSTANCE, 0, 0, 0, 0, nullptr}};
    LV2_Worker_Schedule _schedule;
    LV2_Log_Log _log = {nullptr, printWithDots, print};
    // Features without data are promises. The ones about block length hold because each block has
    // 512 frames, a power of two. inPlaceBroken holds because each port has its own memory, so
    // inputs and outputs don't overlap.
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
    // LV2 expects an array of pointers that ends with null. A new feature must be added to both
    // arrays, since has() searches the other one, and the instance sees this one.
    const LV2_Feature *const _list[11] = {&_features[0], &_features[1], &_features[2], &_features[3],
                                          &_features[4], &_features[5], &_features[6], &_features[7],
                                          &_features[8], &_features[9], nullptr};
};

Unit::Unit(const Description &description, double rate) :
    _description(description), _rate(rate), _features(std::make_unique<Features>(this, rate)) {
    for (const QString &feature : description.requiredFeatures())
        if (!_features->has(feature))
            throw std::runtime_error("It needs " + feature.toStdString());
    // The position in _all is the LV2 port index, so ports of every type are added. If ports 2 and
    // 4 are controls, _ports is {2, 4}: parameter 1 belongs to port 4. A file after them is
    // parameter 2, with its path in _files[0].
    for (const Description::Port &port : description.ports(rate)) {
        Port &added = _all.emplace_back(Port{.description = port});
        if (port.type == Type::Control) {
            added.value = float(port.parameter.standard);
            _ports.push_back(uint32_t(_all.size() - 1));
            _parameters.push_back(port.parameter);
        } else if (port.type == Type::Atom) {
            added.messages.emplace(port.isInput, port.bytes);
        } else {
            added.samples.resize(Frames);
        }
    }
    for (const auto &[uri, file] : description.files())
        _parameters.push_back(file);
    _files.resize(_parameters.size() - _ports.size());
    instantiate();
    // The state of the untouched instance is kept for settings that contain none.
    _firstState = _state = stateOf(_description, _instance, _features->list());
}

Unit::~Unit() { end(); }

// Does nothing without an instance. The pointer is cleared, so that the destructor has nothing to
// free if a later instantiate() throws.
void Unit::end() {
    if (!_instance)
        return;
    lilv_instance_deactivate(_instance);
    lilv_instance_free(std::exchange(_instance, nullptr));
}

// Used by the constructor and again by measuredLatency(). The values and samples belong to the
// ports and not to the instance, so they survive a restart.
void Unit::instantiate() {
    _instance = lilv_plugin_instantiate(_description.plugin(), _rate, _features->list());
    if (!_instance)
        throw std::runtime_error("It can't be loaded");
    _worker = static_cast<const LV2_Worker_Interface *>(
        lilv_instance_get_extension_data(_instance, LV2_WORKER__interface));
    // The instance keeps these addresses and reads and writes them during each run. So _all and
    // the sample buffers must not be resized from here on, and each port must be connected before
    // the activation.
    for (uint32_t i = 0; i < _all.size(); i++) {
        Port &port = _all[i];
        lilv_instance_connect_port(_instance, i,
                                   port.description.type == Type::Control ? &port.value
                                   : port.messages                        ? port.messages->memory()
                                                                          : port.samples.data());
    }
    lilv_instance_activate(_instance);
}

// Takes the first latency port with a plausible value, rounded to whole frames, or 0 if there is
// none. At a rate of 48000, the limit is 60 * 48000 = 2880000 frames. The comparisons also reject
// NaN and infinity before the rounding.
int64_t Unit::latencyNow() const {
    const double most = 60 * _rate; // a longer latency can't be true
    for (const Port &port : _all)
        if (port.description.isLatency && port.value > 0 && port.value < most)
            return std::lround(port.value);
    return 0;
}

// The unit reports its latency through a port, which gets its value while a block runs, so one
// block of silence is needed. Units without such a port are neither run nor restarted.
int64_t Unit::measuredLatency() {
    if (std::ranges::none_of(_all, [](const Port &port) { return port.description.isLatency; }))
        return 0;
    float silence[2][Frames] = {};
    run(silence);
    const int64_t latency = latencyNow();
    // The sound of the measurement must not affect later sound.
    const QByteArray state = _state;
    end();
    instantiate();
    // The new instance has its initial state again. Noting this first lets restore() see whether
    // there is anything to restore; without it, the state would look current and be skipped.
    _state = _firstState;
    restore(state);
    return latency;
}

// The buffers are in the order of the ports, which becomes the order of the channels in run().
// Side chains are left out, so their inputs keep the zeros from the constructor.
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
    // A single input next to two outputs gets the average of both channels instead of the first
    // alone: 0.5 and 0.1 become 0.3.
    if (isStereo && inputs.size() == 1)
        for (uint32_t i = 0; i < Frames; i++)
            inputs[0][i] = (block[0][i] + block[1][i]) / 2;
    // Fills the inputs and empties the outputs, so it must precede the run. Any message to the
    // unit may change its state, so having sent one counts as a change.
    for (Port &port : _all)
        if (port.messages)
            _stateChanged |= port.messages->begin();

    deliverAnswers(); // the results of work that the unit began when its settings were restored
    lilv_instance_run(_instance, Frames);
    // LV2 expects results after the run and before end_run. Work requested during the run has
    // already been done by schedule(), but its results were held back until now.
    deliverAnswers();
    if (_worker && _worker->end_run)
        _worker->end_run(lilv_instance_get_handle(_instance));

    for (size_t i = 0; i < outputs.size(); i++)
        std::copy_n(outputs[i], Frames, block[i]);
    // A single output goes to both channels, since the block has two if there are two inputs.
    if (isStereo && outputs.size() == 1)
        std::copy_n(outputs[0], Frames, block[1]);
    for (uint32_t i = 0; i < _all.size(); i++) {
        Port &port = _all[i];
        if (port.messages && !port.description.isInput)
            port.messages->read([&](const LV2_Atom *message) {
                // The paths in _files are updated before the view hears of the message, so a
                // handler that reads them finds the new ones.
                note(message);
                if (onEvent)
                    onEvent(i, message);
            });
        // A trigger falls back after one block; otherwise the unit would see it pressed in each
        // following block.
        if (port.description.parameter.kind == UnitParameter::Kind::Trigger)
            port.value = float(port.description.parameter.standard);
    }
}

/// The results may cause more work.
void Unit::deliverAnswers() {
    // The list is taken out before the loop, because work_response may call schedule(), which
    // appends to _answers and would disturb the iteration. The outer loop repeats until no new
    // results appear. Results come only from schedule(), which needs a worker, so _worker isn't
    // null here.
    while (!_answers.empty())
        for (const std::vector<std::byte> &answer : std::exchange(_answers, {}))
            _worker->work_response(lilv_instance_get_handle(_instance), uint32_t(answer.size()),
                                   answer.data());
}

// Does the work at once, within the unit's own call, and fails for units without a worker
// interface.
LV2_Worker_Status Unit::schedule(uint32_t size, const void *data) {
    if (!_worker)
        return LV2_WORKER_ERR_UNKNOWN;
    const auto respond = [](LV2_Worker_Respond_Handle handle, uint32_t size, const void *data) {
        const auto *bytes = static_cast<const std::byte *>(data);
        // Copies the result, because the unit may reuse its memory as soon as this function
        // returns.
        static_cast<Unit *>(handle)->_answers.emplace_back(bytes, bytes + size);
        return LV2_WORKER_SUCCESS;
    };
    return _worker->work(lilv_instance_get_handle(_instance), respond, this, size, data);
}

// Files have no port, so their indices give no value.
std::optional<uint32_t> Unit::portOf(size_t parameter) const {
    return parameter < _ports.size() ? std::optional(_ports[parameter]) : std::nullopt;
}

std::optional<uint32_t> Unit::portNamed(const char *symbol) const {
    const Lilv<LilvNode> name(lilv_new_string(_description.lilvWorld(), symbol));
    const LilvPort *const port = lilv_plugin_get_port_by_symbol(_description.plugin(), name.get());
    return port ? std::optional(lilv_port_get_index(_description.plugin(), port)) : std::nullopt;
}

// Ports that aren't controls, such as those for sound or messages, give no value.
std::optional<size_t> Unit::parameterOf(uint32_t port) const {
    const auto found = std::ranges::find(_ports, port);
    return found == _ports.end() ? std::optional<size_t>() : size_t(found - _ports.begin());
}

double Unit::value(size_t parameter) const {
    return parameter < _ports.size() ? double(_all[_ports[parameter]].value) : 0;
}

// Ignores files, output ports and values that aren't finite. The unit reads the new value when it
// next runs.
void Unit::setValue(size_t parameter, double value) {
    if (parameter < _ports.size() && _all[_ports[parameter]].description.isInput && std::isfinite(value))
        _all[_ports[parameter]].value = float(value);
}

// The order is that of parameters(), so an index is valid for both.
QVariantList Unit::values() const {
    QVariantList values;
    for (size_t i = 0; i < _ports.size(); i++)
        values.append(value(i));
    for (const QString &file : _files)
        values.append(file);
    return values;
}

// The path is noted at once, but the unit gets the message with the next block. The symbol of a
// file parameter is the URI of its property. Indices of control ports are ignored.
void Unit::setFile(size_t parameter, const QString &path) {
    if (parameter < _ports.size() || parameter >= _parameters.size())
        return;
    _files[parameter - _ports.size()] = path;
    send(messageWithFile(_parameters[parameter].symbol, path));
}

// The answer comes with a later block, and note() then stores the paths.
void Unit::askForFiles() {
    if (!_files.empty())
        send(messageAskingForFiles());
}

// Uses the first input that takes messages. Without one, the message is dropped.
void Unit::send(const AtomMemory &message) {
    const auto port = std::ranges::find_if(_all, [](const Port &port) {
        return port.messages && port.description.isInput && port.description.takesMessages;
    });
    if (port != _all.end())
        port->messages->send(atomIn(message));
}

void Unit::sendEvent(uint32_t port, const LV2_Atom *atom) {
    if (port < _all.size() && _all[port].messages)
        _all[port].messages->send(atom);
}

/// Handles a message that names the files of a unit, or reports a changed state.
void Unit::note(const LV2_Atom *message) {
    _stateChanged |= saysStateChanged(message);
    // Properties are compared by their mapped numbers. A path for a property that isn't among the
    // parameters is ignored.
    for (const auto &[property, path] : filesIn(message))
        for (size_t i = 0; i < _files.size(); i++)
            if (Uris::number(_parameters[_ports.size() + i].symbol.toUtf8()) == property)
                _files[i] = path;
}

// Output values and triggers aren't settings and are left out. The state is also kept in _state,
// so that applying these settings again doesn't restore it.
QVariantMap Unit::settings() {
    QVariantMap values;
    for (const Port &port : _all)
        if (port.description.type == Type::Control && port.description.isInput &&
            port.description.parameter.kind != UnitParameter::Kind::Trigger)
            values[port.description.parameter.symbol] = double(port.value);
    _state = stateOf(_description, _instance, _features->list());
    return settingsWith(_description, values, _state);
}

// Without a state, the initial one is restored. Each control gets its stored or standard value;
// setValue() skips those that are outputs. Triggers aren't stored by settings(), so they return to
// their standard value.
void Unit::setSettings(const QVariantMap &settings) {
    restore(settings.contains("state") ? settings["state"].toByteArray() : _firstState);
    const QVariantMap values = settings["values"].toMap();
    for (size_t i = 0; i < _ports.size(); i++)
        setValue(i, values.value(_parameters[i].symbol, _parameters[i].standard).toDouble());
}

// Skipping an equal state makes it cheap to change values alone.
void Unit::restore(const QByteArray &state) {
    if (state == _state)
        return;
    _state = state;
    restoreState(_description, _instance, _features->list(), state);
    // The restored state may use other files, so the unit is asked for their paths.
    askForFiles();
}
