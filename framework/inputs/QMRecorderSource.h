#pragma once

#include "framework/sources/QMAudioSource.h"
#include "platform/audio/Devices.h"

#include <QVariantMap>
#include <vector>

/// Live sound: of an input device, of other programs, of a radio station, or what a document plays. Whoever
/// records or shows sound takes it from here, and never needs to know which kind it is.
///
/// Frames are floats with a buffer for each channel, at the rate that was asked for, whatever the device runs
/// at. One thread pulls them, in the background, and waits there until some have come. All else is the main
/// thread's. Sources that record the same device share it.
class QMRecorderSource : public QMAudioSource {
public:
    /// Which speakers are recorded, by the numbers that settings keep.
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
    /// How many channels each of the tracks has that come of it. A number that means nothing gives none.
    static std::vector<int> channelsOfTracks(int configuration);

    /// Which input it is: a row of the list that the user chooses from, or what settings remember of it.
    const QVariantMap &device() const { return _device; }
    virtual void setDevice(const QVariantMap &description) = 0;
    int configuration() const { return _configuration; }
    virtual void setConfiguration(int configuration) = 0;
    virtual void setInterRate(double rate) = 0; ///< at which its frames come

    /// Listens, for levels and monitoring; nothing can be pulled yet. Fails where there is no such input, or
    /// nobody may hear it.
    virtual platform::Result<> setRunningState(bool running) = 0;
    bool runningState() const { return _isRunning; }
    /// Keeps from now on what is heard for the one who pulls, and listens if it doesn't yet.
    virtual platform::Result<> startStreaming() = 0;
    /// Who waits for frames gets what there is, and then the end.
    virtual void stopStreaming() = 0;

    /// Yes, until it has been stopped: a device that is gone may come back.
    bool moreToCome() const override = 0;

    /// When a frame sounded, counted from the first one that was pulled: recorded and played sound are laid
    /// together by it. Nothing: that isn't known.
    virtual std::optional<platform::AudioTime> timeOf(int64_t frame) const = 0;
    /// Frames that came too fast for who pulls. There is silence in their place.
    virtual int64_t lostFrames() const { return 0; }

    /// What was heard since the last question, left and right: the highest sample, where 1 is full scale.
    virtual std::vector<float> takePeaks() = 0;
    /// Whether a side was louder than can be stored, since resetClipped.
    virtual bool isClipped(int side) const = 0;
    virtual void resetClipped() = 0;

    /// Play-through: the user hears the input where documents are heard, as early as possible.
    virtual bool canPlayThrough() const { return false; }
    virtual void setPlayThrough(bool) {}
    virtual bool playThrough() const { return false; }

    /// The device's own volumes, 0 to 1 a channel. Empty: it has none that can be set.
    virtual std::vector<float> volumes() const { return {}; }
    virtual platform::Result<> setVolumes(const std::vector<float> &volumes) = 0;

    virtual QString hardwareQuality() const { return {}; } ///< "48000 Hz, 2 channels", for the user

protected:
    QVariantMap _device;
    int _configuration = Stereo;
    bool _isRunning = false;
};
