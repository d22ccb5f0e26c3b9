#pragma once

#include "framework/inputs/LiveLevels.h"
#include "framework/inputs/LiveSound.h"
#include "framework/inputs/QMRecorderSource.h"
#include "platform/events/Published.h"

#include <mutex>

class InputMonitor;
class MonitorFeed;

/// A recorder source whose sound comes from a thread of its own, which pushes it here.
class QMBufferedRecorderSource : public QMRecorderSource {
public:
    /// Where sound comes irregularly, who plays it through needs a reserve of some seconds.
    explicit QMBufferedRecorderSource(double reserve = 0);
    ~QMBufferedRecorderSource() override; ///< nobody pushes any more

    platform::StreamDescription format() const override;
    void setConfiguration(int configuration) override;
    void setInterRate(double rate) override;
    void setWaits(bool waits) override { _waits = waits; }

    platform::Result<> setRunningState(bool running) final;
    bool runningState() const final { return _isRunning; }
    platform::Result<> startStreaming() final;
    void stopStreaming() final;

    void start() override;
    void stop() override { _pulled.reset(); }
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    bool moreToCome() const override;
    std::optional<int64_t> frameAt(platform::AudioTime time) const override;
    int64_t lostFrames() const override;

    float level(int side) const override { return _levels.level(side); }
    bool isClipped(int side) const override { return _levels.isClipped(side); }
    void resetClipped(int side) override { _levels.resetClipped(side); }

    platform::Result<> setPlayThrough(bool play) override;
    bool playThrough() const override { return _playsThrough; }

protected:
    /// From now on sound is pushed, or no longer.
    virtual platform::Result<> startPushing() = 0;
    virtual void stopPushing() = 0;

    /// What comes from now on has nothing to do with what came before: who pulls gets the end of that.
    void beginAnew();

    /// One buffer for each channel of the configuration. Takes no lock and allocates nothing, so that a
    /// device's thread may push. Of the turn it takes what LiveSound does.
    void pushData(const platform::AudioBuffers &channels, const platform::AudioTurn &turn);
    /// The same for sound that has a left and a right side, whatever the configuration: further speakers are
    /// silent then, and a single one gets both.
    void pushSides(const platform::AudioBuffers &sides, const platform::AudioTurn &turn);

private:
    using Sound = std::shared_ptr<LiveSound>;
    /// What the pushing thread knows. Null: nobody pulls, or hears it.
    struct Listeners {
        Sound sound;
        std::shared_ptr<MonitorFeed> monitor;
    };
    bool isStreaming() const { return _sound && !_sound->isClosed(); }
    void setSound(const Sound &sound);
    Sound makeSound() const;
    platform::Result<> openMonitor();
    void closeMonitor();
    void publish();

    bool _isRunning = false;
    bool _waits = true;
    LiveLevels _levels;
    mutable std::mutex _mutex; ///< guards the next one, not what is in it
    Sound _sound;              ///< closed when nobody pulls any more
    Sound _pulled;             ///< for the one that pulls, which may have to get the end of it

    std::atomic<int> _channels;      ///< of the configuration
    const platform::AudioBlock _mix; ///< of both sides, for other channels than these

    const double _reserve;
    bool _playsThrough = false;
    std::unique_ptr<InputMonitor> _monitor; ///< null: nobody hears it
    platform::Published<Listeners> _listeners;
};
