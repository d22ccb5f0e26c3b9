#pragma once

#include "app/recording/Take.h"
#include "platform/audio/FrameRing.h"

#include <deque>
#include <mutex>
#include <thread>

/// The recorder's thread. It pulls audio from a source from start to end, keeps the last seconds, and writes
/// the frames that belong to takes. Frames are counted as by QMRecorderSource::frameAt.
class TakeWriter {
public:
    /// An action for a frame. If the frame has already passed, the action is carried out at once.
    struct Order {
        enum What { Begin, Pause, GoOn, End } what;
        int64_t frame = 0;
        // For Begin:
        std::shared_ptr<Take> take = {};
        int64_t lead = 0;         ///< the number of frames that the take begins earlier
        float startPeak = 0;      ///< if above 0, the take begins when a sample exceeds it
        float silentPeak = 0;     ///< a sample above it ends a silence
        int64_t silentFrames = 0; ///< the length of silence that ends the take; 0 for never
    };
    /// Hears of takes. Called on the writer's thread.
    struct Listener {
        std::function<void(const std::shared_ptr<Take> &)> began;
        std::function<void(const std::shared_ptr<Take> &, const std::optional<platform::Error> &)> ended;
    };

    /// Keeps up to `kept` frames for the beginning of a take.
    TakeWriter(std::shared_ptr<QMRecorderSource> source, int64_t kept, Listener listener);

    /// Waits until the source has ended. A take that is still being written is complete then.
    ~TakeWriter() { _thread.join(); }

    // Can be called on any thread:
    void obey(const Order &order);
    /// Returns the frame of the take for a frame of the source, or nullopt while the take doesn't grow.
    std::optional<int64_t> locationOf(int64_t frame) const;
    /// Returns whether frames arrive from the source.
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
    std::atomic<int64_t> _shift = None; ///< the difference between frames of the take and of the source
    std::atomic<bool> _isFed = false;

    std::mutex _mutex; ///< guards the orders
    std::deque<Order> _orders;

    // Used only by the thread:
    int64_t _position = 0;         ///< the source's next frame
    platform::FrameRing _kept;     ///< the latest frames, while no take is being written
    std::optional<Order> _current; ///< the order for the take that is being written or waits for sound
    bool _isWaiting = false, _isPaused = false;
    int64_t _silence = 0; ///< the number of frames since the last loud one

    std::thread _thread;
};
