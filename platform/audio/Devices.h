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

/// A sound device as it was when somebody asked. Most play or record: a headset is two of them.
struct AudioDevice {
    QString id; ///< stays the same when the device is plugged in again, and after a restart
    QString name;
    QString maker; ///< empty, as model and connection are, where the system doesn't know
    QString model;
    QString connection;        ///< "usb", "pci", "bluetooth"…
    QStringList outputs;       ///< names of the channels, such as "FL"; none: it doesn't play
    QStringList inputs;        ///< the same for what it records
    double rate = 0;           ///< at which it runs, or would run
    std::vector<double> rates; ///< that a stream may wish for
    int64_t latency = 0;       ///< frames between the device's thread and the ear or the microphone

    /// A factor for each channel.
    std::vector<float> volumes = {};
    /// Where its sound can leave or enter, such as "Headphones", and which of them it uses. Empty: there is
    /// no choice.
    QStringList ports = {};
    QString port = {};
    std::optional<bool> isPlugged = {}; ///< whether something is at the port, where the device can feel it
    int bits = 0;                       ///< of its samples; 0 while it rests
    int64_t leastFrames = 32;           ///< of a turn that a stream may wish for
    int64_t mostFrames = 8192;

    bool operator==(const AudioDevice &) const = default;
};

/// A program that plays sound, as it was when somebody asked.
struct AudioProgram {
    QString id;   ///< the same when it is started again
    QString name; ///< for the user
    QString icon; ///< by which icon themes know it; may be empty

    bool operator==(const AudioProgram &) const = default;
};

/// The devices that a stream uses, by their ids.
struct AudioRoute {
    /// Whichever device is the default one at the time.
    static constexpr QLatin1StringView Default{"default"};
    /// An input that begins with this is the program whose id follows: what it plays, and silence while it
    /// plays nothing or doesn't run. Nothing follows: all programs but this one.
    static constexpr QLatin1StringView Program{"program:"};

    /// Empty: nothing is played. A device that is missing is replaced by the default one until it is back.
    QString output = {};
    /// Empty: nothing is recorded. Nobody else takes the place of a missing device. An output as input gives
    /// what it plays.
    QString input = {};
    double rate = 0;    ///< wished for; the device may keep to another, for other programs' sake
    int64_t frames = 0; ///< of a turn, wished for: few for a short latency, many for little work

    bool operator==(const AudioRoute &) const = default;
};

/// A turn of a device: what it has recorded, and room for what it plays next. Samples are floats, with a
/// buffer for each channel. The rate and the number of channels may differ from one turn to the next, above
/// all when the stream has moved to another device.
struct AudioTurn {
    static constexpr int64_t MostFrames = 8192;

    AudioBuffers input;
    AudioBuffers output; ///< silent until it is filled
    int64_t frames;      ///< at most MostFrames
    int64_t position;    ///< of the first frame since the stream began; jumps where the device lost some
    double rate;
    AudioTime captured; ///< when the first frame of the input sounded
    AudioTime heard;    ///< when the first frame of the output will sound
};

/// Sound on its way from and to devices, until it is destroyed. When a device goes away, the default one
/// changes or the sound server is started again, the stream moves by itself and goes on where it was;
/// meanwhile it has no turns. A move from one device to another fades.
class AudioStream {
public:
    /// Called by the device's thread: takes no lock, allocates and frees nothing, and is quick.
    using Turn = std::function<void(const AudioTurn &)>;

    /// Afterwards the device's thread is out of the call. Not for a turn itself.
    virtual ~AudioStream() = default;

    /// What it uses at this moment. The ids are those of devices, or empty while there is none. Not for a
    /// turn.
    virtual AudioRoute current() const = 0;
};

/// The sound devices of this machine. All calls may come from any thread.
class Devices : public QObject {
    Q_OBJECT
public:
    /// Those of the sound server. The first call begins to look for it and doesn't wait.
    static Devices &shared();
    /// Lets others take their place, for tests; none: ends that. Answers who had it.
    static Devices *replaceShared(Devices *devices);
    /// A connection of one's own to the sound server.
    static std::unique_ptr<Devices> ofServer();

    virtual std::vector<AudioDevice> list() const = 0;
    /// Ids; empty when there is none.
    virtual QString defaultOutput() const = 0;
    virtual QString defaultInput() const = 0;

    /// Those that play at the moment. This one isn't among them, nor what only passes on the sound of others.
    virtual std::vector<AudioProgram> programs() const { return {}; }

    /// Turns begin as soon as the devices are ready. Fails without a sound server, and when there is no
    /// device for the route.
    virtual Result<std::unique_ptr<AudioStream>> open(const AudioRoute &route, AudioStream::Turn turn) = 0;

    /// Both fail when there is no such device. The new state comes with changed().
    virtual Result<> setVolumes(const QString &id, const std::vector<float> &volumes) = 0;
    virtual Result<> setPort(const QString &id, const QString &port) = 0;

    /// The time by which turns tell when they are heard.
    virtual AudioTime now() const { return std::chrono::steady_clock::now(); }

Q_SIGNALS:
    /// On the main thread: devices or programs came or went, or the default one, a rate, or what a stream
    /// uses is another.
    void changed();
};

} // namespace platform
