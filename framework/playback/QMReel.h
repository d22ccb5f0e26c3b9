#pragma once

#include "framework/model/QMVolumeList.h"
#include "framework/playback/QMPlayRange.h"
#include "framework/sources/QMSourceBuffer.h"
#include "platform/events/Published.h"

/// How two channels of a reel are heard at the moment.
struct QMVoice {
    float left = 1, right = 1; ///< gains, beside the envelopes
    QMVolumeList::Points volumes = {}, pannings = {};
    double scale = 1;   ///< frames of the envelopes for one of the timeline,
    int64_t offset = 0; ///< and where on it they begin, in theirs
    int type = 0;       ///< tells the speakers, together with
    int channels = 2;   ///< those of the sound

    std::pair<float, float> gainsAt(int64_t position) const;
};

/// Sound that is read ahead from one place on, and mixed when it is played. A jump takes another reel.
class QMReel {
public:
    static constexpr int64_t MostFrames = 128; ///< at a time, in which gains go in a straight line
    /// Front left and right, back left and right, centre, low frequency.
    static constexpr int Speakers = 6;
    using Voices = std::vector<QMVoice>;
    /// Seconds to read ahead at least, for the longest turn of a device. What changes in the source is heard
    /// so much later.
    static constexpr double LeastAhead = 0.2;

    /// The source delivers interleaved floats, two channels for each voice, and is read so many frames ahead.
    QMReel(int number, const std::shared_ptr<QMAudioSource> &source, int64_t ahead, const QMPlayRange &range,
           const Voices &voices, std::optional<int64_t> goesOnAfter = {});

    /// Waits until some sound is there. One that goes on for others then begins where these have come to.
    void start(const std::atomic<int64_t> &framesOfAll);
    /// As many voices as before. Any thread.
    void setVoices(const Voices &voices);

    // For the device's thread.
    /// Fills a buffer for each speaker, of which the layout has so many. Silence follows the end. Answers how
    /// many frames there are; none: not at the moment.
    int64_t play(const platform::AudioBuffers &speakers, int64_t frames, int layout);
    /// As far as it has been read.
    void skip(int64_t frames);

    int number() const { return _number; } ///< tells it from earlier ones
    const QMPlayRange &range() const { return _range; }
    /// How many frames the mixer had taken from all reels where this one begins. None: it is a jump.
    const std::optional<int64_t> &goesOnAfter() const { return _goesOnAfter; }
    int64_t played() const { return _played; } ///< frames, with the silence at the end
    int64_t length() const { return _length; } ///< once it has ended

    // For others.
    bool isFilled() const { return _buffer.isFilled(); }
    std::optional<platform::Error> error() const { return _buffer.error(); }

private:
    struct Gains {
        float left, right;            ///< besides the envelopes, on their way to what they should be
        std::pair<float, float> last; ///< with them, where the last block ended
    };
    void mix(const QMVoice &voice, size_t index, const platform::AudioBuffers &speakers, int64_t frames,
             int layout);

    const int _number;
    const QMPlayRange _range;
    const std::optional<int64_t> _goesOnAfter;
    QMSourceBuffer _buffer;
    platform::Published<Voices> _voices;

    const platform::AudioBlock _read;  ///< all voices
    const platform::AudioBlock _voice; ///< one of them
    std::vector<Gains> _gains;
    int64_t _played = 0;
    int64_t _length = -1; ///< not known yet
};
