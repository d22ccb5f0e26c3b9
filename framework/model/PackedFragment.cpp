#include "framework/model/PackedFragment.h"

#include "platform/audio/SampleConversion.h"

#include <algorithm>

using platform::StreamDescription;

std::shared_ptr<const QMDataFragment> PackedFragment::store(const QMSoundQuality &quality, int64_t frames,
                                                            const Fill &fill) {
    const auto stored = QMDataFragment::store(quality, frames, fill);
    return quality.bytes() < 4 ? std::make_shared<const PackedFragment>(stored, quality.bytes()) : stored;
}

PackedFragment::PackedFragment(const std::shared_ptr<const QMDataFragment> &integers, int bytes) :
    QMDataFragment({}, integers->frames()), _integers(integers), _bytes(bytes) {}

QMSoundData PackedFragment::floatsOf(const QMSoundData &integers) {
    const QMSoundQuality &quality = integers.quality();
    std::vector<std::shared_ptr<const QMDataFragment>> fragments;
    for (const auto &fragment : integers.fragments())
        fragments.push_back(std::make_shared<const PackedFragment>(fragment.lock(), quality.bytes()));
    return QMSoundData({quality.rate(), 4, quality.channels()}, fragments);
}

void PackedFragment::readData(void *to, int64_t offset, int64_t bytes) const {
    constexpr int64_t Most = 16384; // number of samples that fit into the cache
    std::byte integers[3 * Most];
    const auto from = StreamDescription::interleaved(0, 1, 8 * _bytes);
    const auto floats = StreamDescription::interleaved(0, 1, 32);
    auto *target = static_cast<std::byte *>(to);
    for (const int64_t end = offset + bytes; offset < end;) {
        const int64_t count = std::min(Most, (end - offset) / 4);
        _integers->readData(integers, offset / 4 * _bytes, count * _bytes);
        convertSamples(from, {integers, count * _bytes, 1}, floats, {target, count * 4, 1}, count);
        target += count * 4;
        offset += count * 4;
    }
}

bool PackedFragment::readIntegers(void *to, int64_t first, int64_t count, int bytes) const {
    if (bytes != _bytes)
        return false;
    _integers->readData(to, first * bytes, count * bytes);
    return true;
}
