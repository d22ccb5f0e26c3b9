#pragma once

#include "framework/playback/QMChannelMap.h"

#include <QVariantMap>
#include <memory>
#include <vector>

class QMSoundSourceFactory;

/// An input or output that the user can choose: a device, one of its ports, the system's default device,
/// other programs, or a radio station. Main thread only, also for lists of them.
struct QMDeviceDescription {
    /// "source" is the name, "device" and "port" tell how it is connected, and "id" identifies it in
    /// settings. "bold" is "1" for entries of the system itself. Radio stations have more values.
    QVariantMap values;
    /// Creates recorder sources for this input; null in an empty description.
    std::shared_ptr<QMSoundSourceFactory> factory;

    QString text(const QString &key) const { return values[key].toString(); }
    /// Returns a name that is clear without the list: "Line (Box)", "Night Radio (Internet Stream)". For the
    /// default device, it includes the current one.
    QString title() const;
    /// Returns the text by which settings identify this input or output.
    QString summary() const;

    /// Compares only the values, not the factories.
    bool operator==(const QMDeviceDescription &other) const { return values == other.values; }

    using Direction = QMChannelMap::Direction;
    static QMDeviceDescription systemDefault(Direction direction);
    /// Describes an entry of a list of stations with all its values. Lists may come from anywhere, so they
    /// can't determine "id" and the factory.
    static QMDeviceDescription forStation(const QVariantMap &station,
                                          const std::shared_ptr<QMSoundSourceFactory> &factory);
};

/// Returns how a device is connected, such as "USB", or an empty text if the system doesn't know.
QString portName(const platform::AudioDevice &device);

/// Returns everything that can be chosen at the moment.
std::vector<QMDeviceDescription> deviceList(QMDeviceDescription::Direction direction);

/// Returns the entry with that summary, or null if it isn't in the list. For a device with several ports,
/// this is the one in use.
const QMDeviceDescription *deviceMatching(const QString &summary,
                                          const std::vector<QMDeviceDescription> &list);
/// Returns the user's last choice ("QMInputDeviceSummary", "QMOutputDeviceSummary"), or the system's default
/// if that isn't available.
QMDeviceDescription defaultDevice(QMDeviceDescription::Direction direction);
