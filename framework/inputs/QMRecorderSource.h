#pragma once

#include "framework/inputs/QMDeviceDescription.h"
#include "framework/sources/QMAudioSource.h"
#include "platform/audio/Devices.h"

/// A source of live sound: from an input device, other programs, a radio station or a document that plays.
/// Code that records or shows sound uses this class, and needn't know which kind it is.
///
/// Frames are floats with a buffer for each channel, at the rate that was asked for, whatever the rate of the
/// device is. They keep their time: missing ones are replaced by silence.
///
/// One thread pulls them from start() to stop(). It works in the background, unless setWaits(false) was
/// called, and may be late by some seconds. Call all other functions on the main thread, which may be busy
/// for any time. It calls startStreaming() before the pulling thread calls start(), and releases the source
/// when nobody pulls any more.
class QMRecorderSource : public QMAudioSource {
public:
    /// Notices that a source posts. Changed: its device has appeared or disappeared, or its rate or volumes
    /// have changed.
    static constexpr const char *Changed = "QMRecorderSource-Changed";
    /// The sound has a new title, which becomes a marker in a recording. The details are a Title. Its text
    /// may be empty, and it may begin a little earlier than the notice.
    static constexpr const char *TitleChanged = "QMIcyData";
    struct Title {
        QString text;
        platform::AudioTime begin; ///< for frameAt()
        bool isEvent = false;      ///< the text describes a single event, and not the sound that follows
        bool operator==(const Title &) const = default;
    };

    /// The speakers to record, by their numbers in settings. An invalid number counts as the nearest valid
    /// one.
    enum Configuration {
        Mono,       ///< left and right mixed to one channel
        BackMono,   ///< the same for the speakers at the back
        Centre,     ///< only the centre
        Stereo,     ///< left and right; the default
        BackStereo, ///< left and right at the back
        StereoAndCentre,
        Quadro,
        QuadroAndCentre,
        Surround ///< including the low frequencies
    };
    /// Describes the tracks that a configuration creates, in the order of the channels.
    struct Track {
        int type; ///< the position in the room, as tracks store it
        int channels;
        bool operator==(const Track &) const = default;
    };
    static const std::vector<Track> &tracksOf(int configuration);
    static int channelsOf(int configuration);

    /// Returns the input. If the chosen one is missing, the default input replaces it, and is returned.
    const QMDeviceDescription &device() const { return _device; }
    virtual QString title() const { return _device.title(); } ///< returns its name for the user
    /// Applies settings of the source's factory. Missing values are those of the user for the device.
    virtual void setSettings(const QVariantMap &) {}

    /// While a thread pulls, each of these functions ends the sound. It begins anew with start().
    virtual void setDevice(const QMDeviceDescription &description) = 0;
    virtual void setConfiguration(int configuration) = 0;
    virtual void setInterRate(double rate) = 0; ///< sets the rate of the frames
    /// If false, pulling never waits, and returns only frames that are available. Call this before
    /// startStreaming().
    virtual void setWaits(bool waits) = 0;
    int configuration() const { return _configuration; }
    double interRate() const { return _interRate; }

    /// Starts or stops listening, for levels and monitoring. Nothing can be pulled yet. Fails if the input
    /// doesn't exist or can't be used; the source then keeps trying until it is stopped.
    virtual platform::Result<> setRunningState(bool running) = 0;
    virtual bool runningState() const = 0;
    /// Begins to store sound for the pulling thread. Also starts listening if necessary.
    virtual platform::Result<> startStreaming() = 0;
    /// Stops streaming and listening. The pulling thread still gets the stored sound, and then the end.
    virtual void stopStreaming() = 0;

    /// Waits for frames, unless the device is gone: then there are none at the moment, and moreToCome()
    /// returns true.
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override = 0;
    /// Returns true until the source has been stopped, because a missing device may come back.
    bool moreToCome() const override = 0;

    /// Returns the frame that sounded at a time, counted from the first one that was pulled, or no value if
    /// it isn't known yet. This serves to align recorded with played sound.
    virtual std::optional<int64_t> frameAt(platform::AudioTime time) const = 0;
    /// Returns the number of silent frames so far that replace lost ones: the device lost them, or the
    /// pulling thread was too slow.
    virtual int64_t lostFrames() const { return 0; }
    /// Returns why there is no sound at the moment, as a text for the user, or no value if everything is all
    /// right.
    virtual std::optional<platform::Error> problem() const { return {}; }

    /// Returns the level of the left (0) or the right side (1): 25 times the square root of the highest
    /// sample of the last moments, so full scale is 25.
    virtual float level(int side) const = 0;
    /// Returns whether a side has been too loud to be stored since the last call of resetClipped.
    virtual bool isClipped(int side) const = 0;
    virtual void resetClipped(int side) = 0;

    /// Play-through: the input is played on the output for documents, with the shortest possible delay.
    virtual bool canPlayThrough() const { return false; }
    virtual platform::Result<> setPlayThrough(bool) { return {}; }
    virtual bool playThrough() const { return false; }

    /// The volumes of the device itself for both sides, from 0 to 1, if they can be set. If they are locked,
    /// they move together.
    virtual bool canSetVolume(int /*side*/) const { return false; }
    virtual float volume(int /*side*/) const { return 0; }
    virtual platform::Result<> setVolume(int /*side*/, float /*volume*/) { return {}; }
    virtual bool volumesLocked() const { return true; }
    virtual void setVolumesLocked(bool) {}
    static double decibelsOf(float volume); ///< uses the same scale as the desktop's mixer

    /// Returns a text for the user, such as "24 bit / 48.0 kHz".
    virtual QString hardwareQuality() const { return {}; }
    /// Sets the rate of the device, so that its samples are recorded without conversion. Tells the user if
    /// that isn't possible.
    virtual void adjustHardwareToRate(double) {}

protected:
    QMDeviceDescription _device;
    int _configuration = Stereo;
    double _interRate = 44100;
};
