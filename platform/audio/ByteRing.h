#pragma once

#include "platform/audio/Ring.h"

#include <cstddef>

namespace platform {

/// A ring of bytes, for data other than frames of samples.
class ByteRing : public Ring {
public:
    explicit ByteRing(int64_t capacity);

    /// All four return the number of bytes that they moved: less than asked for when the ring is full, empty
    /// or closed.
    int64_t write(const void *from, int64_t bytes);
    int64_t read(void *to, int64_t bytes);
    int64_t writeWaiting(const void *from, int64_t bytes);
    int64_t readWaiting(void *to, int64_t bytes);

private:
    std::vector<std::byte> _bytes;
};

} // namespace platform
