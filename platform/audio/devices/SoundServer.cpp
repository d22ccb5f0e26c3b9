#include "platform/audio/devices/SoundServer.h"

#include "platform/audio/devices/ServerStream.h"
#include "platform/base/Log.h"

#include <QVersionNumber>
#include <utility>

using namespace std::chrono_literals;

namespace platform {

static pw_thread_loop *makeLoop() {
    pw_init(nullptr, nullptr);
    return pw_thread_loop_new("sound server", nullptr);
}

SoundServer::SoundServer(std::function<void()> changed) :
    _changed(std::move(changed)),
    _loop(makeLoop()),
    _timer(pw_loop_add_timer(pw_thread_loop_get_loop(_loop), updateConnection, this)),
    _changes(pw_loop_add_event(pw_thread_loop_get_loop(_loop), update, this)) {
    updateConnectionIn(1ns);
    pw_thread_loop_start(_loop);
}

SoundServer::~SoundServer() {
    pw_thread_loop_stop(_loop);
    disconnect();
    if (_context)
        pw_context_destroy(_context);
    pw_thread_loop_destroy(_loop);
    pw_deinit();
}

void SoundServer::updateConnectionIn(std::chrono::nanoseconds delay) {
    timespec value = {delay / 1s, (delay % 1s).count()};
    pw_loop_update_timer(pw_thread_loop_get_loop(_loop), _timer, &value, nullptr, false);
}

void SoundServer::updateConnection(void *data, uint64_t) {
    auto *self = static_cast<SoundServer *>(data);
    if (self->_isLost)
        self->disconnect();
    if (!self->_core)
        self->connect();
}

void SoundServer::connect() {
    if (!_context) {
        // Gives the devices' thread real-time priority. Newer versions always do, and warn of the old name.
        const bool isNew = QVersionNumber::fromString(pw_get_library_version()) >= QVersionNumber(1, 4);
        auto *properties =
            pw_properties_new(PW_KEY_CONFIG_NAME, isNew ? "client.conf" : "client-rt.conf", nullptr);
        _context = pw_context_new(pw_thread_loop_get_loop(_loop), properties, 0);
        // If its configuration is missing, the library logs this at each attempt, so later ones are silent.
        static const auto usualLevel = pw_log_level;
        pw_log_set_level(_context ? usualLevel : SPA_LOG_LEVEL_NONE);
    }
    _core = _context ? pw_context_connect(_context, nullptr, 0) : nullptr;
    if (!_core) {
        _isFirstTry = false;
        pw_thread_loop_signal(_loop, false);
        updateConnectionIn(1s);
        return;
    }
    static constexpr pw_core_events Events = {
        .version = PW_VERSION_CORE_EVENTS, .done = answered, .error = failed};
    _hook = {};
    pw_core_add_listener(_core, &_hook, &Events, this);
    _graph.emplace(_core, [this] { lookAgain(); });
    _rounds = 0;
    pw_core_sync(_core, PW_ID_CORE, 0);
}

void SoundServer::disconnect() {
    for (ServerStream *stream : _streams)
        stream->follow(nullptr);
    _graph.reset();
    if (_core)
        pw_core_disconnect(_core);
    _core = nullptr;
    _isLost = false;
    lookAgain();
}

void SoundServer::answered(void *data, uint32_t id, int) {
    auto *self = static_cast<SoundServer *>(data);
    if (id != PW_ID_CORE || self->_rounds == RoundsUntilKnown)
        return;
    if (++self->_rounds < RoundsUntilKnown) {
        pw_core_sync(self->_core, PW_ID_CORE, 0);
        return;
    }
    self->_isFirstTry = false;
    pw_thread_loop_signal(self->_loop, false);
    self->lookAgain();
}

void SoundServer::failed(void *data, uint32_t id, int, int result, const char *message) {
    if (result == -ENOENT) // an object was removed while this program released it
        return;
    auto *self = static_cast<SoundServer *>(data);
    qCWarning(logger) << "The sound server reports about" << id << message << result;
    // A server that is about to end resets connections that it hasn't accepted yet.
    if (id == PW_ID_CORE && (result == -EPIPE || result == -ECONNRESET)) {
        self->_isLost = true;
        self->updateConnectionIn(1ns); // the connection can't be closed from its own callback
    }
}

const SoundGraph *SoundServer::graph() {
    timespec end;
    pw_thread_loop_get_time(_loop, &end, SPA_NSEC_PER_SEC);
    while (_isFirstTry && pw_thread_loop_timed_wait_full(_loop, &end) == 0)
        continue;
    _isFirstTry = false;
    return knownGraph();
}

void SoundServer::update(void *data, uint64_t) {
    auto *self = static_cast<SoundServer *>(data);
    const SoundGraph *graph = self->knownGraph();
    bool changed = false;
    for (ServerStream *stream : self->_streams)
        changed |= stream->follow(graph);

    State state;
    if (graph)
        state = {graph->devices(), graph->programs(), graph->defaultDevice(false),
                 graph->defaultDevice(true)};
    if (std::exchange(self->_told, state) != state || changed)
        self->_changed();
}

} // namespace platform
