#pragma once

#include "framework/inputs/QMDeviceDescription.h"
#include "framework/sources/QMAudioSource.h"
#include "platform/audio/Devices.h"

/// Live sound: of an input device, of other programs, of a radio station, or what a document plays. Whoever
/// records or shows sound takes it from here, and never needs to know which kind it is.
///
/// Frames are floats with a buffer for each channel, at the rate that was asked for, whatever the device runs
/// at. They keep their time: where some are missing there is silence.
///
/// One thread pulls them, in the background unless setWaits(false), from start() to stop(), and may be late
/// by some seconds. All else is the main thread's, which may be busy for as long as it likes: it calls
/// startStreaming() before the puller's start(), and lets the source go when nobody pulls any more.
class QMRecorderSource : public QMAudioSource {
public:
    /// Notices of a source. Changed: its device is there or gone, or has another rate, or other volumes.
    static constexpr const char *Changed = "QMRecorderSource-Changed";
    /// What is heard from a moment on has a title, which becomes a marker there: a Title in the details. It
    /// may be empty, and the moment a little ago.
    static constexpr const char *TitleChanged = "QMIcyData";
    struct Title {
        QString text;
        platform::AudioTime begin; ///< for frameAt()
        bool isEvent = false;      ///< it says what happened then, and not what is heard from then on
        bool operator==(const Title &) const = default;
    };

    /// Which speakers are recorded, by the numbers that settings keep. One that means nothing counts as the
    /// nearest that does.
    enum Configuration {
        Mono,       ///< left and right in one channel
        BackMono,   ///< the same for those at the back
        Centre,     ///< alone
        Stereo,     ///< the usual one
        BackStereo, ///< left and right at the back
        StereoAndCentre,
        Quadro,
        QuadroAndCentre,
        Surround ///< with the low frequencies, too
    };
    /// The tracks that come of it, in the order of the channels.
    struct Track {
        int type; ///< as tracks store it: where it is heard
        int channels;
        bool operator==(const Track &) const = default;
    };
    static const std::vector<Track> &tracksOf(int configuration);
    static int channelsOf(int configuration);

    /// Which input it is. One that is missing gives its place to the default one, and then this says so.
    const QMDeviceDescription &device() const { return _device; }
    virtual QString title() const { return _device.title(); } ///< names it for the user
    /// Those of its factory. What they don't say is as the user has set it for the device.
    virtual void setSettings(const QVariantMap &) {}

    /// While somebody pulls, each of these ends what comes. It begins anew with start().
    virtual void setDevice(const QMDeviceDescription &description) = 0;
    virtual void setConfiguration(int configuration) = 0;
    virtual void setInterRate(double rate) = 0; ///< at which its frames come
    /// No: who pulls never waits, and gets what is there already. Before startStreaming().
    virtual void setWaits(bool waits) = 0;
    int configuration() const { return _configuration; }
    double interRate() const { return _interRate; }

    /// Listens, for levels and monitoring; nothing can be pulled yet. Fails where there is no such input, or
    /// nobody may hear it; it then goes on trying until it is told to stop.
    virtual platform::Result<> setRunningState(bool running) = 0;
    virtual bool runningState() const = 0;
    /// Keeps from now on what is heard for the one who pulls, and listens if it doesn't yet.
    virtual platform::Result<> startStreaming() = 0;
    /// Who pulls gets what there is, and then the end. Ends listening, too.
    virtual void stopStreaming() = 0;

    /// Waits until frames are there, but not for a device that is gone: then none come for now, and there is
    /// moreToCome().
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override = 0;
    /// Yes, until it has been stopped: a device that is gone may come back.
    bool moreToCome() const override = 0;

    /// Which frame sounds at a time, counted from the first that was pulled: recorded and played sound are
    /// laid together by it. Nothing: that isn't known yet.
    virtual std::optional<int64_t> frameAt(platform::AudioTime time) const = 0;
    /// Frames of silence, up to now, in place of some that the device lost or that came too fast for who
    /// pulls.
    virtual int64_t lostFrames() const { return 0; }
    /// Why nothing is heard at the moment, for the user. None: all is well.
    virtual std::optional<platform::Error> problem() const { return {}; }

    /// How loud it is, on the left (0) and on the right (1): 25 times the root of the highest sample of the
    /// last moments, so that full scale is 25.
    virtual float level(int side) const = 0;
    /// Whether a side was louder than can be stored, since resetClipped.
    virtual bool isClipped(int side) const = 0;
    virtual void resetClipped(int side) = 0;

    /// Play-through: the user hears the input where documents are heard, as early as possible.
    virtual bool canPlayThrough() const { return false; }
    virtual platform::Result<> setPlayThrough(bool) { return {}; }
    virtual bool playThrough() const { return false; }

    /// The device's own volumes of both sides, 0 to 1, each if it can be set. Locked, they move together.
    virtual bool canSetVolume(int /*side*/) const { return false; }
    virtual float volume(int /*side*/) const { return 0; }
    virtual platform::Result<> setVolume(int /*side*/, float /*volume*/) { return {}; }
    virtual bool volumesLocked() const { return true; }
    virtual void setVolumesLocked(bool) {}
    static double decibelsOf(float volume); ///< as the desktop's own mixers count

    virtual QString hardwareQuality() const { return {}; } ///< "24 bit / 48.0 kHz", for the user
    /// Has the device run at a rate, so that its samples are recorded as they are. Tells the user if it
    /// can't.
    virtual void adjustHardwareToRate(double) {}

protected:
    QMDeviceDescription _device;
    int _configuration = Stereo;
    double _interRate = 44100;
};
