#pragma once

#include <cstdint>
#include <cstring>

/// Whether all bytes of a block are 0, as those of silence are. It is known at once where the first ones
/// aren't.
inline bool areZeros(const void *block, int64_t size) {
    const auto *bytes = static_cast<const char *>(block);
    return size == 0 || (bytes[0] == 0 && std::memcmp(bytes, bytes + 1, size_t(size - 1)) == 0);
}
