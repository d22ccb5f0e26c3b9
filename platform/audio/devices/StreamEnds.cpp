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

StreamEnds::StreamEnds(const SoundGraph &graph, const AudioRoute &route) {
    if (!route.output.isEmpty())
        output = findEnd(graph, route.output, true);
    if (!route.output.isEmpty() && output.channels.empty())
        output = findEnd(graph, graph.defaultDevice(false), true);
    if (!route.input.isEmpty())
        input = findEnd(graph, route.input == AudioRoute::Default ? graph.defaultDevice(true) : route.input,
                        false);
}

} // namespace platform
