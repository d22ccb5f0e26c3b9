#pragma once

#include "platform/audio/Devices.h"
#include "platform/events/Latest.h"

#include <atomic>

class QMAudioConverter;

/// Passes live sound from the thread that brings it, possibly a device's, to the thread that pulls it.
///
/// The sound may arrive at any rate, even a changing one, and leaves at a fixed one. Where positions jump,
/// silence is inserted to keep the time. If no conversion is needed, the samples stay exactly the same.
class LiveSound {
public:
    /// The capacity in frames, 20 seconds at 48 kHz: the puller may be that late.
    static constexpr int64_t Room = 1 << 20;

    /// If waits is true, pull() waits for sound; otherwise it returns only frames that are available.
    LiveSound(double rate, int channels, bool waits);
    ~LiveSound();
    const platform::StreamDescription &format() const { return _format; }

    /// Adds sound with the position, length, rate and capture time of the turn. Called by the thread that
    /// brings the sound.
    void push(const platform::AudioBuffers &channels, const platform::AudioTurn &turn);
    /// Stops accepting sound. Thread-safe.
    void close();
    bool isClosed() const;

    /// Both behave as in QMRecorderSource, and are called by the pulling thread.
    bool pull(const platform::AudioBuffers &buffers, int64_t &frames);
    bool moreToCome() const;

    std::optional<int64_t> frameAt(platform::AudioTime time) const; ///< used by one thread at a time
    int64_t lostFrames() const { return _lost; }                    ///< thread-safe

private:
    class Pieces;
    struct Mark {
        double frame = -1; ///< a frame of the output; negative before the first one
        platform::AudioTime time;
    };
    void markTurn(const platform::AudioTurn &turn);

    const platform::StreamDescription _format;
    const std::shared_ptr<Pieces> _pieces;
    std::shared_ptr<QMAudioConverter> _converter; ///< for sound of one rate; null between two rates
    std::atomic<int64_t> _lost = 0;
    platform::Latest<Mark> _last;

    // The following members belong to the thread that brings the sound.
    double _pushedRate = 0;     ///< 0 before the first turn
    int64_t _pushed = 0;        ///< the position at the end of the last turn
    int64_t _rateBegin = 0;     ///< the position of the first frame with the current rate
    double _rateBeginFrame = 0; ///< the same frame as a position of the output
};
