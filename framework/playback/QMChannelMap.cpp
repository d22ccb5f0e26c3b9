/*
 * Decides which channel of a device plays or records each of six speakers. A map starts from the
 * number of channels (inOrder) or from their names (byNames), and fromList lays saved entries over
 * the latter. forDevice tries a recording's own list, then the stored one, then the names. What
 * store() saves is the output of list(), under the key that forDevice reads, so both must keep to
 * the format that fromList understands.
 */
#include "framework/playback/QMChannelMap.h"

#include "framework/playback/QMOutputDevice.h"
#include "platform/system/UserDefaults.h"

#include <algorithm>

using platform::AudioDevice;
using platform::UserDefaults;

static QString keyFor(const AudioDevice &device, QMChannelMap::Direction direction) {
    return (direction == QMChannelMap::Input ? "QMInputMap" : "QMOutputMap") + typeOfDevice(device);
}

std::optional<size_t> QMChannelMap::speakerNamed(const QString &name) {
    const auto speaker = std::ranges::find(Speakers, name);
    return speaker == Speakers.end() ? std::nullopt : std::optional(size_t(speaker - Speakers.begin()));
}

// With 4 channels this gives {0, 1, 2, 3, 0, 0}: centre and low frequency share channel 0. With 3
// it gives {0, 1, 0, 1, 0, 0}, as the back needs a pair.
QMChannelMap QMChannelMap::inOrder(int available) {
    const int right = available >= 2 ? 1 : 0;
    const bool hasBack = available >= 4;
    return {available,
            {0, right, hasBack ? 2 : 0, hasBack ? 3 : right, available >= 5 ? 4 : 0, available >= 6 ? 5 : 0}};
}

QMChannelMap QMChannelMap::byNames(const QStringList &names) {
    const auto find = [&](const QStringList &wanted, int otherwise) {
        // The order of the wanted names decides, not that of the device: if it has both "SL" and
        // "RL", the back left speaker gets "RL".
        for (const QString &name : wanted)
            if (const auto index = names.indexOf(name); index >= 0)
                return int(index);
        return otherwise;
    };
    const int left = find({"FL"}, -1), right = find({"FR"}, -1);
    if (left < 0 || right < 0)
        return inOrder(int(names.size()));
    return {int(names.size()),
            {left, right, find({"RL", "SL"}, left), find({"RR", "SR"}, right), find({"FC"}, left),
             find({"LFE"}, left)}};
}

std::optional<QMChannelMap> QMChannelMap::fromList(const QVariantList &list, const QStringList &channels) {
    QMChannelMap map = byNames(channels);
    for (const QVariant &value : list) {
        const QVariantMap entry = value.toMap();
        const auto speaker = speakerNamed(entry["id"].toString());
        // An unknown speaker is skipped, while a channel out of range rejects the whole list. If a
        // speaker occurs twice, the later entry wins.
        if (!speaker)
            continue;
        const int channel = entry["channel"].toInt();
        if (channel < 0 || channel >= map.available)
            return {};
        map.channels[*speaker] = channel;
    }
    return map;
}

QVariantList QMChannelMap::list() const {
    QVariantList list;
    for (size_t i = 0; i < Speakers.size(); i++)
        list.append(QVariantMap{{"id", Speakers[i]}, {"channel", channels[i]}});
    return list;
}

QMChannelMap QMChannelMap::forDevice(const AudioDevice &device, Direction direction,
                                     const QVariantList &own) {
    const QStringList &channels = direction == Input ? device.inputs : device.outputs;
    // An empty list must not reach fromList here: it would yield the map by names and hide the
    // stored one.
    if (const auto map = own.isEmpty() ? std::nullopt : fromList(own, channels))
        return *map;
    const QString key = keyFor(device, direction);
    if (const auto chosen = fromList(UserDefaults::standard().value(key).toList(), channels))
        return *chosen;
    // Reached when the stored list has a channel out of range. An empty list doesn't get here,
    // because fromList accepts it.
    UserDefaults::standard().setValue(key, {});
    return byNames(channels);
}

void QMChannelMap::store(const AudioDevice &device, Direction direction) const {
    UserDefaults::standard().setValue(keyFor(device, direction), list());
    platform::Notifications::post(DeviceSettingsChanged, nullptr, direction);
}

// Counts on from the third speaker until one repeats an earlier channel: {0, 1, 2, 3, 0, 0} gives
// 4. The front pair isn't compared, so a mono map gives 2.
int QMChannelMap::layout() const {
    auto next = channels.begin() + 2;
    while (next != channels.end() && std::find(channels.begin(), next, *next) == next)
        ++next;
    return int(next - channels.begin());
}
