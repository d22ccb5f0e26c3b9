#pragma once

#include "platform/audio/Devices.h"
#include "platform/events/Latest.h"

#include <atomic>

class QMAudioConverter;

/// Live sound on its way from the thread that brings it, which may be a device's, to the one that pulls it.
///
/// It may come at any rate, also at changing ones, and leaves at one. Where positions jump, silence keeps the
/// time. Samples that needn't be converted arrive as they were.
class LiveSound {
public:
    /// Frames that can wait: 20 seconds at 48 kHz. Who pulls may be so late.
    static constexpr int64_t Room = 1 << 20;

    /// Who pulls waits for what comes next, or only gets what is there.
    LiveSound(double rate, int channels, bool waits);
    ~LiveSound();
    const platform::StreamDescription &format() const { return _format; }

    /// Of the turn it takes the position, the length, the rate and the time at which it was captured. The
    /// bringing thread's.
    void push(const platform::AudioBuffers &channels, const platform::AudioTurn &turn);
    /// Nothing more is taken. Any thread.
    void close();
    bool isClosed() const;

    /// As QMRecorderSource says. The pulling thread's.
    bool pull(const platform::AudioBuffers &buffers, int64_t &frames);
    bool moreToCome() const;

    std::optional<int64_t> frameAt(platform::AudioTime time) const; ///< one thread's
    int64_t lostFrames() const { return _lost; }                    ///< any thread's

private:
    class Pieces;
    struct Mark {
        double frame = -1; ///< of those that leave; below 0: none came yet
        platform::AudioTime time;
    };
    void markTurn(const platform::AudioTurn &turn);

    const platform::StreamDescription _format;
    const std::shared_ptr<Pieces> _pieces;
    std::shared_ptr<QMAudioConverter> _converter; ///< for pieces of one rate; none between two
    std::atomic<int64_t> _lost = 0;
    platform::Latest<Mark> _last;

    // The bringing thread's.
    double _pushedRate = 0;     ///< 0: nothing came yet
    int64_t _pushed = 0;        ///< position behind the last turn
    int64_t _rateBegin = 0;     ///< position of the first frame of this rate,
    double _rateBeginFrame = 0; ///< and which frame it is of those that leave
};
