#pragma once

#include "platform/audio/devices/SoundServer.h"
#include "platform/audio/devices/StreamNode.h"

namespace platform {

/// A stream between devices of the sound server.
class ServerStream final : public AudioStream {
public:
    /// With the server's lock, like follow.
    ServerStream(std::shared_ptr<SoundServer> server, const AudioRoute &route, Turn turn);
    ~ServerStream() override;

    AudioRoute current() const override;

    /// Goes where the route leads now; without a graph nowhere. Answers whether that changes what it uses.
    bool follow(const SoundGraph *graph);

private:
    const std::shared_ptr<SoundServer> _server;
    const AudioRoute _route;
    StreamUser _user;
    std::unique_ptr<StreamNode> _node;
    AudioRoute _told; ///< what it used then
};

} // namespace platform
