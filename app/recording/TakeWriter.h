#pragma once

#include "app/recording/Take.h"
#include "platform/audio/FrameRing.h"

#include <deque>
#include <mutex>
#include <thread>

/// The recorder's thread: pulls a source from its start to its end, keeps the last seconds, and puts into
/// takes what belongs there. Frames are counted as QMRecorderSource::frameAt does.
class TakeWriter {
public:
    /// What is to be done at a frame, or as soon as that has passed.
    struct Order {
        enum What { Begin, Pause, GoOn, End } what;
        int64_t frame = 0;
        // Of a take that begins:
        std::shared_ptr<Take> take = {};
        int64_t lead = 0;         ///< frames that come before that one
        float startPeak = 0;      ///< above 0: it begins when a sample is higher than this,
        float silentPeak = 0;     ///< and ends when none was for so many frames
        int64_t silentFrames = 0; ///< 0: it never ends by itself
    };
    /// What became of a take. Called by that thread.
    struct Listener {
        std::function<void(const std::shared_ptr<Take> &)> began;
        std::function<void(const std::shared_ptr<Take> &, const std::optional<platform::Error> &)> ended;
    };

    /// Keeps so many frames from before a take.
    TakeWriter(std::shared_ptr<QMRecorderSource> source, int64_t kept, Listener listener);

    /// Waits until the source has no more: a take that is still written has all of it then.
    ~TakeWriter() { _thread.join(); }

    // Any thread may call these.
    void obey(const Order &order);
    /// Frame of the take at a frame of the source; nothing while it doesn't grow.
    std::optional<int64_t> locationOf(int64_t frame) const;
    /// Frames come from the source.
    bool isFed() const { return _isFed; }

private:
    void run();
    std::optional<Order> nextOrder(int64_t frames);
    void receive(platform::AudioBuffers channels, int64_t frames);
    void follow(const Order &order);
    void keep(const platform::AudioBuffers &channels, int64_t frames);
    void keepAtMost(int64_t frames);
    void keepForLead(const platform::AudioBuffers &channels, int64_t frames);
    void begin();
    bool write(const platform::AudioBuffers &channels, int64_t frames);
    void endAfterSilence(int64_t frames, float peak);
    void end(const std::optional<platform::Error> &error = {});
    void noteLocation();

    static constexpr int64_t None = std::numeric_limits<int64_t>::min();

    const std::shared_ptr<QMRecorderSource> _source;
    const Listener _listener;
    std::atomic<int64_t> _shift = None; ///< from frames of the source to those of the take
    std::atomic<bool> _isFed = false;

    std::mutex _mutex; ///< guards the orders
    std::deque<Order> _orders;

    // The thread's own.
    int64_t _position = 0;         ///< of the next frame
    platform::FrameRing _kept;     ///< the last ones, while no take is written
    std::optional<Order> _current; ///< by which a take is written, or waits for sound
    bool _isWaiting = false, _isPaused = false;
    int64_t _silence = 0; ///< frames since it was loud

    std::thread _thread;
};
