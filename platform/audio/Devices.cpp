#include "platform/audio/Devices.h"

#include "platform/audio/devices/ServerStream.h"
#include "platform/events/Threads.h"

#include <QCoreApplication>
#include <QPointer>
#include <atomic>
#include <mutex>
#include <utility>

namespace platform {

namespace {

class ServerDevices final : public Devices {
public:
    Result<> areAvailable() const override {
        const std::lock_guard lock(*_server);
        return _server->graph() ? Result<>() : missing(nullptr);
    }

    std::vector<AudioDevice> list() const override {
        const std::lock_guard lock(*_server);
        const SoundGraph *graph = _server->graph();
        return graph ? graph->devices() : std::vector<AudioDevice>();
    }

    QString defaultOutput() const override { return defaultDevice(false); }
    QString defaultInput() const override { return defaultDevice(true); }

    std::vector<AudioProgram> programs() const override {
        const std::lock_guard lock(*_server);
        const SoundGraph *graph = _server->graph();
        return graph ? graph->programs() : std::vector<AudioProgram>();
    }

    Result<std::unique_ptr<AudioStream>> open(const AudioRoute &route, AudioStream::Turn turn) override {
        const std::lock_guard lock(*_server);
        const SoundGraph *graph = _server->graph();
        if (!graph || StreamEnds(*graph, route).isEmpty())
            return missing(graph);
        auto stream = std::make_unique<ServerStream>(_server, route, std::move(turn));
        stream->follow(graph);
        return stream;
    }

    Result<> setVolumes(const QString &id, const std::vector<float> &volumes) override {
        const std::lock_guard lock(*_server);
        const SoundGraph *graph = _server->graph();
        return graph && graph->setVolumes(id, volumes) ? Result<>() : missing(graph);
    }

    Result<> setPort(const QString &id, const QString &port) override {
        const std::lock_guard lock(*_server);
        const SoundGraph *graph = _server->graph();
        return graph && graph->usePort(id, port) ? Result<>() : missing(graph);
    }

private:
    static Error missing(const SoundGraph *graph) {
        if (graph)
            return {"Devices", 2, Devices::tr("There is no such sound device.")};
        return {"Devices", 1,
                Devices::tr("Playing and recording need PipeWire, which is not running. Install the package "
                            "\"pipewire-audio\" if it is missing, then log out and log in again.")};
    }

    QString defaultDevice(bool input) const {
        const std::lock_guard lock(*_server);
        const SoundGraph *graph = _server->graph();
        return graph ? graph->defaultDevice(input) : QString();
    }

    /// The server's loop must not wait for the main thread, which may wait for its lock.
    const std::shared_ptr<SoundServer> _server =
        std::make_shared<SoundServer>([self = QPointer<Devices>(this)] {
            inMainAsync([self] {
                if (self)
                    Q_EMIT self->changed();
            });
        });
};

} // namespace

std::unique_ptr<Devices> Devices::ofServer() { return std::make_unique<ServerDevices>(); }

static std::atomic<Devices *> replacement = nullptr;

Devices &Devices::shared() {
    if (Devices *devices = replacement)
        return *devices;
    static std::unique_ptr<Devices> devices = [] {
        qAddPostRoutine([] { devices.reset(); }); // its threads end with the application object
        return ofServer();
    }();
    return *devices;
}

Devices *Devices::replaceShared(Devices *devices) { return replacement.exchange(devices); }

} // namespace platform

#include "moc_Devices.cpp"
