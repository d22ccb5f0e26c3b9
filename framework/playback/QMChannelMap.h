#pragma once

#include "platform/audio/Devices.h"

#include <QVariantList>
#include <array>
#include <optional>

/// Which channel of a device each speaker is played by or, of an input, recorded from.
struct QMChannelMap {
    enum Direction { Output, Input };

    int available = 0; ///< channels of the device that it is for
    /// Front left and right, back left and right, centre, low frequency. Those that the device has no channel
    /// for share one with the front.
    std::array<int, 6> channels = {};

    /// What settings and forms call the speakers, in that order.
    static constexpr std::array Speakers = {"fl", "fr", "bl", "br", "c", "lfr"};
    /// The place of one of them.
    static std::optional<size_t> speakerNamed(const QString &name);

    /// The speakers in their order. The user wants nothing else.
    static QMChannelMap inOrder(int available);
    /// As the device names its channels, such as "FL"; in order where it doesn't.
    static QMChannelMap byNames(const QStringList &channels);
    /// From settings. What they don't name goes by the names of the device's channels; none when they name a
    /// channel that isn't there.
    static std::optional<QMChannelMap> fromList(const QVariantList &list, const QStringList &channels);
    QVariantList list() const;

    /// What the user has chosen for the device, unless a recording has a list of its own that suits it. A
    /// choice that it has no channels for is forgotten. Storing one is heard at once (DeviceSettingsChanged).
    static QMChannelMap forDevice(const platform::AudioDevice &device, Direction direction,
                                  const QVariantList &own = {});
    void store(const platform::AudioDevice &device, Direction direction) const;

    /// The same for a turn with so many channels: in order if the map is for another device.
    QMChannelMap fittedTo(int count) const { return count == available ? *this : inOrder(count); }

    /// How many speakers have channels of their own, from the first on. There are always two.
    int layout() const;
};
