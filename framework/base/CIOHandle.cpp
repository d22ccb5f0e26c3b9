#include "framework/base/CIOHandle.h"

#include <algorithm>
#include <cstring>

qint64 CIOHandle::Read(qint64 position, void *data, qint64 length) {
    const qint64 there = std::clamp<qint64>(_bytes.size() - position, 0, length);
    if (there > 0)
        std::memcpy(data, _bytes.constData() + position, size_t(there));
    return there;
}

void CIOHandle::Write(qint64 position, const void *data, qint64 length) {
    if (position > _bytes.size())
        _bytes.append(position - _bytes.size(), '\0');
    _bytes.replace(position, std::min(length, _bytes.size() - position), static_cast<const char *>(data),
                   length);
}
