#pragma once

#include "platform/audio/devices/SoundGraph.h"

#include <optional>

namespace platform {

class ServerStream;

/// The connection to the PipeWire server. A thread of its own, the loop, makes it, hears of changes, and
/// makes it anew when it is lost. The server's objects, streams among them, are used under this object's
/// lock, which the loop holds while it works.
class SoundServer {
public:
    /// Calls changed in the loop when the devices or what streams use are others than before.
    explicit SoundServer(std::function<void()> changed);
    ~SoundServer();

    void lock() { pw_thread_loop_lock(_loop); }
    void unlock() { pw_thread_loop_unlock(_loop); }

    /// None: there is no server. Gives a connection that is just being made the time to succeed.
    const SoundGraph *graph();
    pw_core *core() const { return _core; }

    /// The server connects them while they are here.
    void add(ServerStream *stream) { _streams.push_back(stream); }
    void remove(ServerStream *stream) { std::erase(_streams, stream); }

    /// Has the loop look for what has changed. From any thread, also a device's, without the lock.
    void lookAgain() { pw_loop_signal_event(pw_thread_loop_get_loop(_loop), _changes); }

private:
    static void tend(void *self, uint64_t);
    static void update(void *self, uint64_t);
    static void answered(void *self, uint32_t id, int sequence);
    static void failed(void *self, uint32_t id, int sequence, int result, const char *message);
    void connect();
    void disconnect();
    void tendIn(std::chrono::nanoseconds delay);
    const SoundGraph *knownGraph() const {
        return _graph && _rounds == RoundsUntilKnown && !_isLost ? &*_graph : nullptr;
    }

    /// What was told last.
    struct State {
        std::vector<AudioDevice> devices;
        std::vector<AudioProgram> programs;
        QString defaultOutput, defaultInput;
        bool operator==(const State &) const = default;
    };

    /// The first tells which objects there are, the second what they are like, the third their parameters.
    static constexpr int RoundsUntilKnown = 3;

    const std::function<void()> _changed;
    pw_thread_loop *const _loop;
    spa_source *const _timer;   ///< rings when the connection wants care
    spa_source *const _changes; ///< rings when something may have changed
    pw_context *_context = nullptr;
    pw_core *_core = nullptr;
    spa_hook _hook = {};
    std::optional<SoundGraph> _graph;
    int _rounds = 0;         ///< of questions and answers until the graph is known
    bool _isLost = false;    ///< but not yet given up
    bool _isFirstTry = true; ///< so it is worth waiting for
    State _told;
    std::vector<ServerStream *> _streams;
};

} // namespace platform
