/*
 * Keeps a node that matches what a route means in the current graph. follow() replaces the node
 * when its ends differ from the wanted ones, links it, and compares its route with the last one.
 * The server has to know the stream for as long as it exists, so the constructor adds it and the
 * destructor removes it.
 */
#include "platform/audio/devices/ServerStream.h"

#include <mutex>
#include <utility>

namespace platform {

ServerStream::ServerStream(std::shared_ptr<SoundServer> server, const AudioRoute &route, Turn turn) :
    _server(std::move(server)), _route(route), _user{.turn = std::move(turn)} {
    _server->add(this);
}

ServerStream::~ServerStream() {
    const std::lock_guard lock(*_server);
    _server->remove(this);
    // Without this line, the node would be destroyed as a member, after the lock has been
    // released.
    _node.reset();
}

AudioRoute ServerStream::current() const {
    const std::lock_guard lock(*_server);
    return _node ? _node->route() : AudioRoute();
}

bool ServerStream::follow(const SoundGraph *graph) {
    const StreamEnds ends = graph ? StreamEnds(*graph, _route) : StreamEnds();
    if (_node && _node->ends() != ends) {
        // The old node fades out only if its own route still leads to the same ends.
        if (graph && StreamEnds(*graph, _node->route()) == _node->ends())
            _node->fadeOut();
        _node.reset();
    }
    if (!_node && !ends.isEmpty())
        _node = std::make_unique<StreamNode>(_server->core(), ends, _route, _user,
                                             [this] { _server->lookAgain(); });
    if (_node)
        _node->link(*graph);
    const AudioRoute route = _node ? _node->route() : AudioRoute();
    return std::exchange(_told, route) != route;
}

} // namespace platform
