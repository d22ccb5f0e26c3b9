#pragma once

#include "platform/audio/AudioBuffers.h"
#include "platform/base/Result.h"

#include <QObject>
#include <QStringList>
#include <chrono>
#include <functional>
#include <memory>
#include <optional>
#include <vector>

namespace platform {

using AudioTime = std::chrono::steady_clock::time_point;

/// A snapshot of a sound device. Most devices either play or record: a headset is listed as two.
struct AudioDevice {
    QString id; ///< stays the same when the device is plugged in again, and after a restart
    QString name;
    QString maker; ///< maker, model and connection are empty where the system doesn't know them
    QString model;
    QString connection;        ///< "usb", "pci", "bluetooth"…
    QStringList outputs;       ///< names of the channels, such as "FL"; empty if the device doesn't play
    QStringList inputs;        ///< names of the channels that it records; empty if it doesn't record
    double rate = 0;           ///< the current sample rate, or the one at which the device would start
    std::vector<double> rates; ///< sample rates that a stream may ask for
    int64_t latency = 0;       ///< frames between the device's thread and the ear or the microphone

    /// The volume of each channel, as a factor.
    std::vector<float> volumes = {};
    /// The places where sound can leave or enter the device, such as "Headphones", and the one in use. Both
    /// are empty if there is no choice.
    QStringList ports = {};
    QString port = {};
    /// Whether something is plugged in at the port; no value if the device can't tell.
    std::optional<bool> isPlugged = {};
    int bits = 0;             ///< per sample; 0 while the device is idle
    int64_t leastFrames = 32; ///< the shortest and the longest turn that a stream may ask for
    int64_t mostFrames = 8192;

    bool operator==(const AudioDevice &) const = default;
};

/// A snapshot of a program that plays sound.
struct AudioProgram {
    QString id;   ///< stays the same when the program is started again
    QString name; ///< for the user
    QString icon; ///< the name of its icon in icon themes; may be empty

    bool operator==(const AudioProgram &) const = default;
};

/// The devices that a stream uses, by their ids.
struct AudioRoute {
    /// Stands for the device that is the default one at the time.
    static constexpr QLatin1StringView Default{"default"};
    /// As an input, this followed by a program's id records what that program plays, and silence while it
    /// plays nothing or isn't running. Without an id, it records all programs but this one.
    static constexpr QLatin1StringView Program{"program:"};

    /// If empty, nothing is played. A missing device is replaced by the default one until it is back.
    QString output = {};
    /// If empty, nothing is recorded. A missing device isn't replaced. The id of an output records what that
    /// device plays.
    QString input = {};
    /// The sample rate to ask for; the device may keep another one for the sake of other programs.
    double rate = 0;
    int64_t frames = 0; ///< the length of a turn to ask for: short for a low latency, long for little work

    bool operator==(const AudioRoute &) const = default;
};

/// One turn of a device: the sound that it has recorded, and room for the sound that it plays next. Samples
/// are floats, with a buffer for each channel. The rate and the number of channels may differ from one turn
/// to the next, above all when the stream has moved to another device.
struct AudioTurn {
    static constexpr int64_t MostFrames = 8192;

    AudioBuffers input;
    AudioBuffers output; ///< silent until the turn fills it
    int64_t frames;      ///< at most MostFrames
    /// The position of the first frame in the stream. It jumps where the device lost frames.
    int64_t position;
    double rate;
    AudioTime captured; ///< when the first frame of the input was recorded
    AudioTime heard;    ///< when the first frame of the output will be heard
};

/// A running connection to devices, which ends when this object is destroyed. When a device goes away, the
/// default device changes or the sound server is restarted, the stream moves by itself and continues at its
/// position; until then it gets no turns. Moving from one device to another fades the sound.
class AudioStream {
public:
    /// Called in the device's thread. Must be quick, and must not lock, allocate or free memory.
    using Turn = std::function<void(const AudioTurn &)>;

    /// Waits until the device's thread has left the turn function, so a turn must not call this.
    virtual ~AudioStream() = default;

    /// Returns what the stream uses at this moment: ids of devices, or empty ones while there is no device. A
    /// turn must not call this.
    virtual AudioRoute current() const = 0;
};

/// The sound devices of this machine. Any thread may call all functions.
class Devices : public QObject {
    Q_OBJECT
public:
    /// Returns the devices of the sound server. The first call starts to connect to it, and doesn't wait.
    static Devices &shared();
    /// Replaces the shared devices in tests, or restores them with null. Returns the previous replacement.
    static Devices *replaceShared(Devices *devices);
    /// Opens a separate connection to the sound server.
    static std::unique_ptr<Devices> ofServer();

    /// Fails without a sound server. The error tells the user what to do.
    virtual Result<> areAvailable() const { return {}; }
    virtual std::vector<AudioDevice> list() const = 0;
    /// Both return an id, or an empty text if there is no such device.
    virtual QString defaultOutput() const = 0;
    virtual QString defaultInput() const = 0;

    /// Returns the programs that play at the moment, without this one and those that only pass on the sound
    /// of others.
    virtual std::vector<AudioProgram> programs() const { return {}; }

    /// Opens a stream, whose turns begin as soon as the devices are ready. Fails without a sound server, and
    /// when there is no device for the route.
    virtual Result<std::unique_ptr<AudioStream>> open(const AudioRoute &route, AudioStream::Turn turn) = 0;

    /// Both fail when there is no such device. The new state is announced by changed().
    virtual Result<> setVolumes(const QString &id, const std::vector<float> &volumes) = 0;
    virtual Result<> setPort(const QString &id, const QString &port) = 0;

    /// Returns the current time of the clock that captured and heard refer to.
    virtual AudioTime now() const { return std::chrono::steady_clock::now(); }

Q_SIGNALS:
    /// Emitted on the main thread when a device or program appears or disappears, and when the default
    /// device, a rate or the devices of a stream change.
    void changed();
};

} // namespace platform
