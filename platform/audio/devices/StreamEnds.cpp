#include "platform/audio/devices/StreamEnds.h"

namespace platform {

static StreamEnd findEnd(const SoundGraph &graph, const QString &id, bool entry) {
    const ServerNode *node = graph.node(id);
    if (!node)
        return {};
    StreamEnd end{id, node->serial, {}};
    for (const ServerChannel *channel : graph.channels(*node, entry))
        if (end.channels.size() < AudioBuffers::Most)
            end.channels.push_back(channel->id);
    return end.channels.empty() ? StreamEnd() : end;
}

std::optional<QString> StreamEnd::program() const {
    return id.startsWith(AudioRoute::Program) ? std::optional(id.sliced(AudioRoute::Program.size()))
                                              : std::nullopt;
}

StreamEnds::StreamEnds(const SoundGraph &graph, const AudioRoute &route) {
    if (!route.output.isEmpty())
        output = findEnd(graph, route.output, true);
    if (!route.output.isEmpty() && output.channels.empty())
        output = findEnd(graph, graph.defaultDevice(false), true);
    if (const StreamEnd end = {route.input, 0, {SPA_ID_INVALID, SPA_ID_INVALID}}; end.program())
        input = end;
    else if (!route.input.isEmpty())
        input = findEnd(graph, route.input == AudioRoute::Default ? graph.defaultDevice(true) : route.input,
                        false);
}

} // namespace platform
