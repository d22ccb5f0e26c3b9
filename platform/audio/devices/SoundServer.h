#pragma once

#include "platform/audio/devices/SoundGraph.h"

#include <optional>

namespace platform {

class ServerStream;

/// The connection to the PipeWire server. A thread of its own, called the loop, connects to the server,
/// receives its events, and connects again when the connection is lost. Use the server's objects, including
/// streams, only with the lock of this object, which the loop holds while it works.
class SoundServer {
public:
    /// Calls changed in the loop when the devices, or the devices that streams use, have changed.
    explicit SoundServer(std::function<void()> changed);
    ~SoundServer();

    void lock() { pw_thread_loop_lock(_loop); }
    void unlock() { pw_thread_loop_unlock(_loop); }

    /// Returns null if there is no server. Waits for a connection that is just being made.
    const SoundGraph *graph();
    pw_core *core() const { return _core; }

    /// Registers a stream, which the server keeps connected until it is removed.
    void add(ServerStream *stream) { _streams.push_back(stream); }
    void remove(ServerStream *stream) { std::erase(_streams, stream); }

    /// Makes the loop look for changes. Call this from any thread, including a device's, without the lock.
    void lookAgain() { pw_loop_signal_event(pw_thread_loop_get_loop(_loop), _changes); }

private:
    static void updateConnection(void *self, uint64_t);
    static void update(void *self, uint64_t);
    static void answered(void *self, uint32_t id, int sequence);
    static void failed(void *self, uint32_t id, int sequence, int result, const char *message);
    void connect();
    void disconnect();
    void updateConnectionIn(std::chrono::nanoseconds delay);
    const SoundGraph *knownGraph() const {
        return _graph && _rounds == RoundsUntilKnown && !_isLost ? &*_graph : nullptr;
    }

    /// The state that changed() announced last.
    struct State {
        std::vector<AudioDevice> devices;
        std::vector<AudioProgram> programs;
        QString defaultOutput, defaultInput;
        bool operator==(const State &) const = default;
    };

    /// The first round lists the objects, the second describes them, the third reads their parameters.
    static constexpr int RoundsUntilKnown = 3;

    const std::function<void()> _changed;
    pw_thread_loop *const _loop;
    spa_source *const _timer;   ///< fires when the connection needs attention
    spa_source *const _changes; ///< fires when something may have changed
    pw_context *_context = nullptr;
    pw_core *_core = nullptr;
    spa_hook _hook = {};
    std::optional<SoundGraph> _graph;
    int _rounds = 0;         ///< completed rounds of questions to the server
    bool _isLost = false;    ///< the connection is lost, but its objects are kept for a moment
    bool _isFirstTry = true; ///< worth waiting for in graph()
    State _told;
    std::vector<ServerStream *> _streams;
};

} // namespace platform
