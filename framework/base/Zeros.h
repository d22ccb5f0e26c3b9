#pragma once

#include <cstdint>
#include <cstring>

/// Returns whether all bytes of a block are 0, as in silence. It is fast if one of the first bytes isn't.
inline bool areZeros(const void *block, int64_t size) {
    const auto *bytes = static_cast<const char *>(block);
    return size == 0 || (bytes[0] == 0 && std::memcmp(bytes, bytes + 1, size_t(size - 1)) == 0);
}
