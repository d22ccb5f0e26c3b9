#pragma once

#include "platform/audio/Devices.h"

#include <QVariantList>
#include <array>
#include <optional>

/// The assignment of speakers to the channels of a device, for playing or for recording.
struct QMChannelMap {
    enum Direction { Output, Input };

    int available = 0; ///< the number of channels of the device
    /// The channel of each speaker: front left and right, back left and right, centre, low frequency. If the
    /// device has too few channels, speakers share one with those in front.
    std::array<int, 6> channels = {};

    /// The names of the speakers in settings and forms, in that order.
    static constexpr std::array Speakers = {"fl", "fr", "bl", "br", "c", "lfr"};
    /// Returns the index of a speaker, or no value if the name is unknown.
    static std::optional<size_t> speakerNamed(const QString &name);

    /// Assigns the speakers to the channels in their order: the default.
    static QMChannelMap inOrder(int available);
    /// Assigns the speakers by the device's names for its channels, such as "FL", or in their order if it has
    /// none.
    static QMChannelMap byNames(const QStringList &channels);
    /// Reads settings. Speakers that are missing there are assigned by the names of the device's channels.
    /// Returns no value if the settings contain a channel that the device doesn't have.
    static std::optional<QMChannelMap> fromList(const QVariantList &list, const QStringList &channels);
    QVariantList list() const;

    /// Returns the user's map for a device, or own if it is valid: the map of a recording. A stored map that
    /// doesn't suit the device any more is removed. Storing a map posts DeviceSettingsChanged, so it takes
    /// effect at once.
    static QMChannelMap forDevice(const platform::AudioDevice &device, Direction direction,
                                  const QVariantList &own = {});
    void store(const platform::AudioDevice &device, Direction direction) const;

    /// Returns the map for a turn with that many channels: this one, or the default if it is for another
    /// number.
    QMChannelMap fittedTo(int count) const { return count == available ? *this : inOrder(count); }

    /// Returns how many speakers, from the first on, have channels of their own: at least 2.
    int layout() const;
};
