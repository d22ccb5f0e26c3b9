#include "framework/model/QMSoundQuality.h"

#include "framework/model/QMSoundSelection.h"
#include "platform/system/UserDefaults.h"

#include <algorithm>
#include <cmath>

using platform::StreamDescription;

QMSoundQuality::QMSoundQuality(const StreamDescription &format) :
    QMSoundQuality(format.rate, int(format.bitsPerChannel / 8), int(format.channels)) {}

QMSoundQuality::QMSoundQuality(const QVariantMap &dictionary) : QMSoundQuality() {
    if (dictionary.isEmpty())
        return;
    const double rate = dictionary["rate"].toDouble();
    _rate = rate > 500 ? std::min(rate, 512000.0) : 500; // also handles values that aren't a number
    _bytes = std::clamp(dictionary["bits"].toInt() / 8, 1, 4);
    _channels = std::clamp(dictionary["channels"].toInt(), 1, 2);
}

QVariantMap QMSoundQuality::dictionary() const {
    return {{"rate", _rate}, {"bits", qlonglong(_bytes * 8)}, {"channels", qlonglong(_channels)}};
}

QMSoundQuality QMSoundQuality::defaultQuality() {
    const platform::UserDefaults &defaults = platform::UserDefaults::standard();
    return QMSoundQuality(QVariantMap{{"rate", defaults.number("QMDefaultRate")},
                                      {"bits", defaults.integer("QMDefaultDepth") * 8},
                                      {"channels", defaults.integer("QMDefaultChannels")}});
}

bool QMSoundQuality::operator==(const QMSoundQuality &other) const {
    return _bytes == other._bytes && _channels == other._channels && std::abs(_rate - other._rate) <= 0.001;
}

QMSoundQuality QMSoundQuality::qualityForSelection(const QMSoundSelection &selection) const {
    return {_rate, _bytes, selection.numberSelected(_channels)};
}

StreamDescription QMSoundQuality::format() const {
    return StreamDescription::interleaved(_rate, _channels, _bytes * 8);
}

StreamDescription QMSoundQuality::nativeFormat() const { return StreamDescription::native(_rate, _channels); }

void pickChannels(std::span<const std::byte> frames, const QMSoundQuality &quality,
                  const std::vector<int> &channels, std::vector<std::byte> &picked) {
    const auto bytes = size_t(quality.bytes()), frameBytes = size_t(quality.sample());
    picked.resize(frames.size() / frameBytes * bytes * channels.size());
    std::byte *to = picked.data();
    for (const std::byte *frame = frames.data(); to < picked.data() + picked.size(); frame += frameBytes)
        for (const int channel : channels)
            to = std::copy_n(frame + size_t(channel) * bytes, bytes, to);
}
