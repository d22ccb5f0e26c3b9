#pragma once

#include "platform/audio/devices/SoundGraph.h"

namespace platform {

/// One side of a stream: a device, and where to link to it.
struct StreamEnd {
    QString id;
    uint64_t serial = 0; ///< tells the device from another of that name
    std::vector<uint32_t> channels;

    /// The id of a program, empty for all of them; none: it is a device. What programs play comes and goes
    /// while the stream stays, so their channels here are only places for a left and a right one.
    std::optional<QString> program() const;

    bool operator==(const StreamEnd &) const = default;
};

struct StreamEnds {
    StreamEnd output, input;

    StreamEnds() = default;
    /// Where a route leads now.
    StreamEnds(const SoundGraph &graph, const AudioRoute &route);

    bool isEmpty() const { return output.channels.empty() && input.channels.empty(); }
    bool operator==(const StreamEnds &) const = default;
};

} // namespace platform
