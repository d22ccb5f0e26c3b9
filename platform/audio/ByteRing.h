#pragma once

#include "platform/audio/Ring.h"

#include <cstddef>

namespace platform {

/// Bytes, for whatever is not made of float frames.
class ByteRing : public Ring {
public:
    explicit ByteRing(int64_t capacity);

    /// All answer how many bytes they moved: fewer when the ring is full, or empty, or closed.
    int64_t write(const void *from, int64_t bytes);
    int64_t read(void *to, int64_t bytes);
    int64_t writeWaiting(const void *from, int64_t bytes);
    int64_t readWaiting(void *to, int64_t bytes);

private:
    std::vector<std::byte> _bytes;
};

} // namespace platform
