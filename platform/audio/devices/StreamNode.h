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

/// Who has the turns of a stream, and what goes on from one node to the next. The device's thread's.
struct StreamUser {
    AudioStream::Turn turn;
    StreamPosition position;
    bool hasBegun = false;
};

/// This program's part in the server's graph, linked to devices: a stream until one of them changes.
class StreamNode {
public:
    /// Calls rateChanged in the device's thread.
    StreamNode(pw_core *core, const StreamEnds &ends, const AudioRoute &wish, StreamUser &user,
               std::function<void()> rateChanged);
    ~StreamNode();

    const StreamEnds &ends() const { return _ends; }
    AudioRoute route() const { return {_ends.output.id, _ends.input.id, _rate, _frames}; }

    /// Links it as soon as the graph has its ports, also to programs that play now, and takes over the
    /// devices' delays.
    void link(const SoundGraph &graph);

    /// Lets the sound fade; then there are no more turns.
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
    /// None, until the graph has all ports of this node.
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

    // the device's thread's
    Published<Delays> _delays{std::make_unique<Delays>()};
    std::optional<uint32_t> _clock;      ///< by which the turns come; another device may take over
    bool _isFirst = true;                ///< the next turn
    std::vector<float> _silence, _waste; ///< for inputs and outputs whose link somebody cut
};

} // namespace platform
