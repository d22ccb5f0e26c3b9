#pragma once

#include <atomic>
#include <cstdint>

namespace platform {

/// The memory in which sound goes from the editor through a unit and back: a ring of blocks, worked on where
/// they lie.
struct UnitBlocks {
    static constexpr int Frames = 512, Channels = 2, Count = 256;
    using Block = float[Channels][Frames];

    /// How many so far. A block is the unit's from when it is written until it is finished.
    std::atomic<uint32_t> written, finished;
    /// Who waits for an event, and has to be woken.
    std::atomic<bool> unitSleeps, editorSleeps;
    Block blocks[Count];

    Block &block(uint32_t number) { return blocks[number % Count]; }
    uint32_t waiting() const { return written - finished; }
};

static_assert(std::atomic<uint32_t>::is_always_lock_free && std::atomic<bool>::is_always_lock_free,
              "two processes share them");

} // namespace platform
