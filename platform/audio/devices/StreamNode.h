#pragma once

#include "platform/audio/StreamPosition.h"
#include "platform/audio/devices/StreamEnds.h"
#include "platform/events/Published.h"

#include <atomic>
#include <list>
#include <optional>
#include <pipewire/filter.h>
#include <semaphore>
#include <span>

namespace platform {

/// The receiver of a stream's turns, and the state that passes from one node to the next. Used by the
/// device's thread.
struct StreamUser {
    AudioStream::Turn turn;
    StreamPosition position;
    bool hasBegun = false;
};

/// This program's node in the server's graph, linked to devices. A stream makes a new one when one of its
/// devices changes.
class StreamNode {
public:
    /// Calls rateChanged in the device's thread.
    StreamNode(pw_core *core, const StreamEnds &ends, const AudioRoute &wish, StreamUser &user,
               std::function<void()> rateChanged);
    ~StreamNode();

    const StreamEnds &ends() const { return _ends; }
    AudioRoute route() const { return {_ends.output.id, _ends.input.id, _rate, _frames}; }

    /// Links the node as soon as the graph has its ports, also to programs that play now, and reads the
    /// delays of the devices.
    void link(const SoundGraph &graph);

    /// Fades the sound out, and returns when there are no more turns.
    void fadeOut();

private:
    enum class State { Linking, Running, Fading, Ended };
    struct Ends {
        uint32_t from, to;
        bool operator==(const Ends &) const = default;
    };
    struct Link {
        ~Link() { pw_proxy_destroy(proxy); }
        StreamNode *node;
        Ends ends;
        pw_proxy *proxy = nullptr;
        spa_hook hook = {};
        bool isActive = false;
    };
    struct Delays {
        SoundDelay output, input;
        bool operator==(const Delays &) const = default;
    };
    using Ports = std::vector<void *>;

    void addPorts(Ports &ports, size_t count, pw_direction direction);
    /// Returns no value until the graph has all ports of this node.
    std::optional<std::vector<Ends>> linksIn(const SoundGraph &graph) const;
    void addLink(const Ends &ends);
    void startWhenLinked();
    static void linkChanged(void *link, const pw_link_info *info);

    static void process(void *self, spa_io_position *position);
    void giveTurns(const spa_io_clock &clock, std::span<float *const> inputs, std::span<float *const> outputs,
                   bool isLast);

    const StreamEnds _ends;
    StreamUser &_user;
    const std::function<void()> _rateChanged;
    pw_filter *const _filter;
    spa_hook _hook = {};
    Ports _outputs, _inputs;
    std::list<Link> _links;
    Delays _knownDelays;

    std::atomic<State> _state = State::Linking;
    std::binary_semaphore _ended{0};
    std::atomic<double> _rate = 0;
    std::atomic<int64_t> _frames = 0;

    // Used by the device's thread.
    Published<Delays> _delays{std::make_unique<Delays>()};
    std::optional<uint32_t> _clock; ///< the clock that drives the turns; another device may take over
    bool _isFirst = true;           ///< before the first turn
    /// Buffers for inputs and outputs whose link another program removed.
    std::vector<float> _silence, _waste;
};

} // namespace platform
