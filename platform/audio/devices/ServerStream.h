#pragma once

#include "platform/audio/devices/SoundServer.h"
#include "platform/audio/devices/StreamNode.h"

namespace platform {

/// A stream of the sound server, between the devices of a route.
class ServerStream final : public AudioStream {
public:
    /// Call the constructor and follow() with the server's lock held.
    ServerStream(std::shared_ptr<SoundServer> server, const AudioRoute &route, Turn turn);
    ~ServerStream() override;

    AudioRoute current() const override;

    /// Connects to the devices that the route means now, or disconnects if graph is null. Returns true if the
    /// devices of the stream have changed.
    bool follow(const SoundGraph *graph);

private:
    const std::shared_ptr<SoundServer> _server;
    const AudioRoute _route;
    StreamUser _user;
    std::unique_ptr<StreamNode> _node;
    AudioRoute _told; ///< the route that was current at the last call of follow()
};

} // namespace platform
