#pragma once

#include "framework/inputs/LiveLevels.h"
#include "framework/inputs/LiveSound.h"
#include "framework/inputs/QMRecorderSource.h"
#include "platform/events/Published.h"

#include <mutex>

class InputMonitor;
class MonitorFeed;

/// A recorder source that gets its sound from a separate thread, which calls pushData.
class QMBufferedRecorderSource : public QMRecorderSource {
public:
    /// If the sound arrives irregularly, playing it through needs a reserve of some seconds.
    explicit QMBufferedRecorderSource(double reserve = 0);
    ~QMBufferedRecorderSource() override; ///< no thread may push any more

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
    /// Start and stop the thread that pushes sound.
    virtual platform::Result<> startPushing() = 0;
    virtual void stopPushing() = 0;

    /// Call this when the following sound doesn't continue the previous one. The pulling thread then gets the
    /// end of the previous sound.
    void beginAnew();

    /// Adds sound, with a buffer for each channel of the configuration, and uses the same fields of the turn
    /// as LiveSound. It neither locks nor allocates memory, so a device's thread may call it.
    void pushData(const platform::AudioBuffers &channels, const platform::AudioTurn &turn);
    /// Adds sound with a left and a right side in any configuration: further speakers stay silent, and a
    /// single one gets both sides.
    void pushSides(const platform::AudioBuffers &sides, const platform::AudioTurn &turn);

private:
    using Sound = std::shared_ptr<LiveSound>;
    /// The receivers of the pushed sound. A pointer is null if nobody pulls or monitors it.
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
    mutable std::mutex _mutex; ///< guards the pointer _sound, not its object
    Sound _sound;              ///< closed when streaming has stopped
    Sound _pulled;             ///< used by the pulling thread, which may still have to reach its end

    std::atomic<int> _channels;      ///< number of channels of the configuration
    const platform::AudioBlock _mix; ///< a buffer for both sides, when the configuration has other channels

    const double _reserve;
    bool _playsThrough = false;
    std::unique_ptr<InputMonitor> _monitor; ///< null if play-through is off
    platform::Published<Listeners> _listeners;
};
