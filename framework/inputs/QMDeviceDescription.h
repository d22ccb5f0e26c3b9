#pragma once

#include "framework/playback/QMChannelMap.h"

#include <QVariantMap>
#include <memory>
#include <vector>

class QMSoundSourceFactory;

/// Something that the user can choose to record from or, in the other direction, to play on: a device, one of
/// its ports, the system's default device, other programs, a radio station. The main thread's, as are lists
/// of them.
struct QMDeviceDescription {
    /// "source" names it, beside "device" and "port", how that is connected. "id" is for settings. "bold" is
    /// "1" for what the system offers. A radio station has more.
    QVariantMap values;
    std::shared_ptr<QMSoundSourceFactory> factory; ///< makes a recorder source for it; null in an empty one

    QString text(const QString &key) const { return values[key].toString(); }
    /// Names it where it stands alone, with what tells it from others: "Line (Box)", "Night Radio (Internet
    /// Stream)". The default device says which one it is at the moment.
    QString title() const;
    /// By which settings remember it.
    QString summary() const;

    /// Whichever factory they have.
    bool operator==(const QMDeviceDescription &other) const { return values == other.values; }

    using Direction = QMChannelMap::Direction;
    static QMDeviceDescription systemDefault(Direction direction);
    /// A station of a list, with all that its entry holds. Lists come from anywhere, so "id" and who plays it
    /// aren't theirs to say.
    static QMDeviceDescription forStation(const QVariantMap &station,
                                          const std::shared_ptr<QMSoundSourceFactory> &factory);
};

/// How a device is connected, such as "USB"; empty where the system doesn't know.
QString portName(const platform::AudioDevice &device);

/// What there is to choose from at the moment.
std::vector<QMDeviceDescription> deviceList(QMDeviceDescription::Direction direction);

/// The one that settings remember by that summary. Of a device with several ports, the one in use. Null: it
/// isn't in the list.
const QMDeviceDescription *deviceMatching(const QString &summary,
                                          const std::vector<QMDeviceDescription> &list);
/// What the user has chosen last ("QMInputDeviceSummary", "QMOutputDeviceSummary"); the system's default if
/// that is gone.
QMDeviceDescription defaultDevice(QMDeviceDescription::Direction direction);
