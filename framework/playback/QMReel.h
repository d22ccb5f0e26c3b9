#pragma once

#include "framework/model/QMVolumeList.h"
#include "framework/playback/QMPlayRange.h"
#include "framework/sources/QMSourceBuffer.h"
#include "platform/events/Published.h"

/// How a pair of channels of a reel is played at the moment.
struct QMVoice {
    float left = 1, right = 1; ///< factors in addition to the envelopes
    QMVolumeList::Points volumes = {}, pannings = {};
    double scale = 1;   ///< frames of the envelopes for each frame of the timeline
    int64_t offset = 0; ///< the beginning of the envelopes on the timeline, in their frames
    int type = 0;       ///< together with channels, determines the speakers
    int channels = 2;   ///< of the sound

    std::pair<float, float> gainsAt(int64_t position) const;
};

/// Sound that is read ahead from one position on, and mixed when it is played. Each jump needs a new reel.
class QMReel {
public:
    static constexpr int64_t MostFrames = 128; ///< the length of a block, in which gains change linearly
    /// The speakers: front left and right, back left and right, centre, low frequency.
    static constexpr int Speakers = 6;
    using Voices = std::vector<QMVoice>;
    /// The least time to read ahead, in seconds, for the longest turn of a device. Changes in the source are
    /// heard after this delay.
    static constexpr double LeastAhead = 0.2;

    /// The source delivers interleaved floats, with two channels for each voice. Ahead is the number of
    /// frames to read in advance.
    QMReel(int number, const std::shared_ptr<QMAudioSource> &source, int64_t ahead, const QMPlayRange &range,
           const Voices &voices, std::optional<int64_t> goesOnAfter = {});

    /// Waits until some sound is available. A reel that continues another one then begins at the position
    /// which that one has reached.
    void start(const std::atomic<int64_t> &framesOfAll);
    /// Sets the voices, whose number must not change. Thread-safe.
    void setVoices(const Voices &voices);

    // The following functions are for the device's thread.
    /// Fills a buffer for each speaker of the layout, with silence after the end. Returns the number of
    /// frames, which is 0 if there are none at the moment.
    int64_t play(const platform::AudioBuffers &speakers, int64_t frames, int layout);
    /// Skips frames, at most those that have been read.
    void skip(int64_t frames);

    int number() const { return _number; } ///< distinguishes this reel from earlier ones
    const QMPlayRange &range() const { return _range; }
    /// Returns how many frames the mixer had taken from all reels at the beginning of this one, or no value
    /// if this reel is a jump.
    const std::optional<int64_t> &goesOnAfter() const { return _goesOnAfter; }
    int64_t played() const { return _played; } ///< in frames, including the silence after the end
    int64_t length() const { return _length; } ///< known when the source has ended, otherwise negative

    // The following functions are for other threads.
    bool isFilled() const { return _buffer.isFilled(); }
    std::optional<platform::Error> error() const { return _buffer.error(); }

private:
    struct Gains {
        float left, right;            ///< without the envelopes; they approach their targets gradually
        std::pair<float, float> last; ///< gains at the end of the last block, including the envelopes
    };
    void mix(const QMVoice &voice, size_t index, const platform::AudioBuffers &speakers, int64_t frames,
             int layout);

    const int _number;
    const QMPlayRange _range;
    const std::optional<int64_t> _goesOnAfter;
    QMSourceBuffer _buffer;
    platform::Published<Voices> _voices;

    const platform::AudioBlock _read;  ///< a buffer for all voices
    const platform::AudioBlock _voice; ///< a buffer for one voice
    std::vector<Gains> _gains;
    int64_t _played = 0;
    int64_t _length = -1; ///< negative while unknown
};
