#pragma once

#include "platform/audio/devices/SoundGraph.h"

namespace platform {

/// One side of a stream: a device and the channels to link to.
struct StreamEnd {
    QString id;
    uint64_t serial = 0; ///< tells the device from a later one with the same name
    std::vector<uint32_t> channels;

    /// Returns the id of the program that this side records: empty for all programs, and no value if it is a
    /// device. Programs start and stop playing while the stream stays, so the channels here only reserve a
    /// left and a right one for them.
    std::optional<QString> program() const;

    bool operator==(const StreamEnd &) const = default;
};

struct StreamEnds {
    StreamEnd output, input;

    StreamEnds() = default;
    /// Finds the devices that a route means now.
    StreamEnds(const SoundGraph &graph, const AudioRoute &route);

    bool isEmpty() const { return output.channels.empty() && input.channels.empty(); }
    bool operator==(const StreamEnds &) const = default;
};

} // namespace platform
