#pragma once

#include <atomic>
#include <cstdint>

namespace platform {

/// The memory through which sound passes from the editor to a unit and back: a ring of blocks, which the unit
/// changes in place.
struct UnitBlocks {
    static constexpr int Frames = 512, Channels = 2, Count = 256;
    using Block = float[Channels][Frames];

    /// The number of blocks that the editor has written, and that the unit has finished. The unit owns the
    /// blocks in between.
    std::atomic<uint32_t> written, finished;
    /// Whether a side waits for an event, and has to be woken.
    std::atomic<bool> unitSleeps, editorSleeps;
    Block blocks[Count];

    Block &block(uint32_t number) { return blocks[number % Count]; }
    uint32_t waiting() const { return written - finished; }
};

static_assert(std::atomic<uint32_t>::is_always_lock_free && std::atomic<bool>::is_always_lock_free,
              "two processes share them");

} // namespace platform
