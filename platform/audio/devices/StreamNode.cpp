#include "platform/audio/devices/StreamNode.h"

#include <QCoreApplication>
#include <algorithm>
#include <cmath>
#include <thread>
#include <utility>

using namespace std::chrono_literals;

namespace platform {

/// Fades take a hundredth of a second, or the whole turn if it is shorter.
constexpr double FadesInSecond = 100;

static pw_filter *makeFilter(pw_core *core, const StreamEnds &ends, const AudioRoute &wish) {
    const char *category = ends.input.channels.empty()    ? "Playback"
                           : ends.output.channels.empty() ? "Capture"
                                                          : "Duplex";
    const QByteArray name = QCoreApplication::applicationName().toUtf8();
    auto *properties = pw_properties_new(PW_KEY_NODE_NAME, name.constData(), PW_KEY_MEDIA_TYPE, "Audio",
                                         PW_KEY_MEDIA_CATEGORY, category, nullptr);
    if (ends.input.program()) // time has to continue while these programs are silent
        pw_properties_set(properties, PW_KEY_NODE_ALWAYS_PROCESS, "true");
    else if (!ends.input.channels.empty()) // otherwise the microphone of a Bluetooth headset stays off
        pw_properties_set(properties, PW_KEY_MEDIA_CLASS, "Stream/Input/Audio");
    if (wish.rate > 0)
        pw_properties_setf(properties, PW_KEY_NODE_RATE, "1/%d", int(wish.rate));
    if (wish.frames > 0)
        pw_properties_setf(properties, PW_KEY_NODE_LATENCY, "%d/%d", int(wish.frames),
                           wish.rate > 0 ? int(wish.rate) : 48000);
    return pw_filter_new(core, name.constData(), properties);
}

StreamNode::StreamNode(pw_core *core, const StreamEnds &ends, const AudioRoute &wish, StreamUser &user,
                       std::function<void()> rateChanged) :
    _ends(ends),
    _user(user),
    _rateChanged(std::move(rateChanged)),
    _filter(makeFilter(core, ends, wish)),
    _silence(AudioTurn::MostFrames),
    _waste(AudioTurn::MostFrames) {
    static constexpr pw_filter_events Events = {.version = PW_VERSION_FILTER_EVENTS, .process = process};
    pw_filter_add_listener(_filter, &_hook, &Events, this);
    addPorts(_outputs, ends.output.channels.size(), PW_DIRECTION_OUTPUT);
    addPorts(_inputs, ends.input.channels.size(), PW_DIRECTION_INPUT);
    pw_filter_connect(_filter, PW_FILTER_FLAG_RT_PROCESS, nullptr, 0);
}

StreamNode::~StreamNode() {
    pw_filter_destroy(_filter); // waits until the device's thread has left the node
}

void StreamNode::addPorts(Ports &ports, size_t count, pw_direction direction) {
    for (size_t number = 1; number <= count; number++) {
        auto *properties = pw_properties_new(PW_KEY_FORMAT_DSP, "32 bit float mono audio", nullptr);
        pw_properties_setf(properties, PW_KEY_PORT_NAME, "%s_%zu",
                           direction == PW_DIRECTION_OUTPUT ? "output" : "input", number);
        ports.push_back(pw_filter_add_port(_filter, direction, PW_FILTER_PORT_FLAG_MAP_BUFFERS,
                                           sizeof(void *), properties, nullptr, 0));
    }
}

static SoundDelay longestDelay(const SoundGraph &graph, const StreamEnd &end, bool entry) {
    SoundDelay longest;
    if (const ServerNode *node = graph.node(end.id))
        for (const ServerChannel *channel : graph.channels(*node, entry))
            longest = std::max(longest, channel->delay);
    return longest;
}

void StreamNode::link(const SoundGraph &graph) {
    const Delays delays = {longestDelay(graph, _ends.output, true), longestDelay(graph, _ends.input, false)};
    if (std::exchange(_knownDelays, delays) != delays)
        _delays.publish(std::make_unique<Delays>(delays));

    const auto wanted = linksIn(graph);
    if (!wanted)
        return;
    // A headset's microphone is turned on at a new link, if the session manager knows this node by then.
    // Nothing reliable tells when it does.
    if (_links.empty() && _ends.input.id.startsWith("bluez_input"))
        std::this_thread::sleep_for(200ms);
    std::erase_if(_links,
                  [&](const Link &link) { return std::ranges::find(*wanted, link.ends) == wanted->end(); });
    for (const Ends &ends : *wanted)
        if (std::ranges::find(_links, ends, &Link::ends) == _links.end())
            addLink(ends);
    startWhenLinked();
}

auto StreamNode::linksIn(const SoundGraph &graph) const -> std::optional<std::vector<Ends>> {
    const uint32_t self = pw_filter_get_node_id(_filter);
    const auto outputs = graph.channels(self, false, _outputs.size());
    const auto inputs = graph.channels(self, true, _inputs.size());
    if (outputs.size() < _outputs.size() || inputs.size() < _inputs.size())
        return {};
    std::vector<Ends> links;
    for (size_t i = 0; i < outputs.size(); i++)
        links.emplace_back(outputs[i]->id, _ends.output.channels[i]);
    const auto program = _ends.input.program();
    for (size_t i = 0; !program && i < inputs.size(); i++)
        links.emplace_back(_ends.input.channels[i], inputs[i]->id);
    if (program)
        for (const SoundGraph::Exit &exit : graph.exits())
            if (program->isEmpty() || exit.program->id == *program)
                links.emplace_back(exit.channel, inputs[exit.side]->id);
    return links;
}

void StreamNode::addLink(const Ends &ends) {
    auto *properties = pw_properties_new(nullptr, nullptr);
    pw_properties_setf(properties, PW_KEY_LINK_OUTPUT_PORT, "%u", ends.from);
    pw_properties_setf(properties, PW_KEY_LINK_INPUT_PORT, "%u", ends.to);
    Link &link = _links.emplace_back(this, ends);
    link.proxy = static_cast<pw_proxy *>(pw_core_create_object(pw_filter_get_core(_filter), "link-factory",
                                                               PW_TYPE_INTERFACE_Link, PW_VERSION_LINK,
                                                               &properties->dict, 0));
    static constexpr pw_link_events Events = {PW_VERSION_LINK_EVENTS, linkChanged};
    pw_proxy_add_object_listener(link.proxy, &link.hook, &Events, &link);
    pw_properties_free(properties);
}

void StreamNode::linkChanged(void *data, const pw_link_info *info) {
    auto *link = static_cast<Link *>(data);
    link->isActive |= info->state == PW_LINK_STATE_ACTIVE;
    link->node->startWhenLinked();
}

/// Starts when all links are active, because sound played earlier would be lost on some channels. Recording
/// programs starts at once, since they may start and pause at any time.
void StreamNode::startWhenLinked() {
    State linking = State::Linking;
    if (_ends.input.program() || std::ranges::all_of(_links, &Link::isActive))
        _state.compare_exchange_strong(linking, State::Running);
}

void StreamNode::fadeOut() {
    State running = State::Running;
    if (_state.compare_exchange_strong(running, State::Fading))
        (void)_ended.try_acquire_for(300ms);
}

void StreamNode::process(void *data, spa_io_position *position) {
    auto *self = static_cast<StreamNode *>(data);
    // Copied, because a device that doesn't wait may change it meanwhile.
    const spa_io_clock clock = position->clock;
    const auto frames = uint32_t(clock.duration);
    std::array<float *, AudioBuffers::Most> outputs, inputs;
    const auto take = [frames](void *port) {
        return static_cast<float *>(pw_filter_get_dsp_buffer(port, frames));
    };
    std::ranges::transform(self->_outputs, outputs.begin(), take);
    std::ranges::transform(self->_inputs, inputs.begin(), take);
    for (size_t i = 0; i < self->_outputs.size(); i++)
        if (outputs[i])
            std::fill_n(outputs[i], frames, 0.0f);

    const State state = self->_state;
    if (state == State::Running || state == State::Fading)
        self->giveTurns(clock, std::span(inputs).first(self->_inputs.size()),
                        std::span(outputs).first(self->_outputs.size()), state == State::Fading);
    if (state == State::Fading) {
        self->_state = State::Ended;
        self->_ended.release();
    }
}

static AudioBuffers buffersOf(std::span<float *const> channels, std::vector<float> &replacement,
                              int64_t offset, int64_t frames) {
    AudioBuffers buffers;
    for (float *samples : channels)
        buffers.add({reinterpret_cast<std::byte *>(samples ? samples + offset : replacement.data()),
                     frames * int64_t(sizeof(float)), 1});
    return buffers;
}

/// Fades the sound in or out over length frames.
static void fade(std::span<float *const> channels, int64_t from, int64_t length, bool in) {
    for (float *samples : channels)
        for (int64_t i = 0; samples && i < length; i++)
            samples[from + i] *= float(in ? i : length - 1 - i) / float(length);
}

void StreamNode::giveTurns(const spa_io_clock &clock, std::span<float *const> inputs,
                           std::span<float *const> outputs, bool isLast) {
    const auto frames = int64_t(clock.duration);
    const double rate = double(clock.rate.denom) / clock.rate.num;
    const bool changed = _rate.exchange(rate) != rate;
    if (_frames.exchange(frames) != frames || changed)
        _rateChanged();

    if (!_clock)
        _user.position.change();
    else if (*_clock != clock.id)
        _user.position.changeClock();
    _clock = clock.id;

    const auto duration = [rate](int64_t length) {
        return std::chrono::nanoseconds(std::llround(double(length) / rate * 1e9));
    };
    const AudioTime now(std::chrono::nanoseconds(clock.nsec));
    const Delays delays = _delays.read([](const Delays &value) { return value; });
    AudioTurn turn;
    turn.rate = rate;
    turn.position = _user.position.of(int64_t(clock.position), frames, rate, now);
    // No device plays a turn before it is complete, though virtual devices report that.
    turn.heard = now + duration(std::max(frames, delays.output.frames(double(frames), rate)));
    turn.captured = now - duration(delays.input.frames(double(frames), rate));
    for (int64_t done = 0; done < frames; done += turn.frames) {
        turn.frames = std::min(frames - done, AudioTurn::MostFrames);
        turn.input = buffersOf(inputs, _silence, done, turn.frames);
        turn.output = buffersOf(outputs, _waste, done, turn.frames);
        _user.turn(turn);
        turn.position += turn.frames;
        turn.heard += duration(turn.frames);
        turn.captured += duration(turn.frames);
    }

    const int64_t length = std::min(frames, int64_t(rate / FadesInSecond));
    if (std::exchange(_isFirst, false) && std::exchange(_user.hasBegun, true))
        fade(outputs, 0, length, true);
    if (isLast)
        fade(outputs, frames - length, length, false);
}

} // namespace platform
