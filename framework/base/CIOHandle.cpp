/*
 * Copies bytes between the caller's memory and one growing array, at positions that CStream passes
 * in.
 */
#include "framework/base/CIOHandle.h"

#include <algorithm>
#include <cstring>

int64_t CIOHandle::Read(int64_t position, void *data, int64_t length) {
    const int64_t there = std::clamp<int64_t>(_bytes.size() - position, 0, length);
    if (there > 0)
        std::memcpy(data, _bytes.constData() + position, size_t(there));
    return there;
}

void CIOHandle::Write(int64_t position, const void *data, int64_t length) {
    if (position > _bytes.size())
        _bytes.append(position - _bytes.size(), '\0');
    // With 10 bytes held, 4 bytes written at position 8 replace 2 and extend the array to 12.
    _bytes.replace(position, std::min<int64_t>(length, _bytes.size() - position),
                   static_cast<const char *>(data), length);
}
