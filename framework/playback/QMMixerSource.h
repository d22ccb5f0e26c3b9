#pragma once

#include "framework/playback/QMSpeakers.h"
#include "framework/sources/QMAudioSource.h"

#include <vector>

class QMTrack;

/// Mixes several sources to one, faster than real time: floats, with a buffer for each channel. It is as long
/// as the longest input.
class QMMixerSource : public QMAudioSource {
public:
    struct Input {
        std::shared_ptr<QMAudioSource> source; ///< has one or two channels, and the rate of the mix
        QMSpeakers speakers;
    };
    QMMixerSource(const platform::StreamDescription &format, const std::vector<Input> &inputs);
    /// Mixes tracks as they are heard, from the beginning of the timeline to the end of the last track. The
    /// rate is that of the last track. The mix is in stereo unless all tracks are mono and have the same
    /// position.
    static std::shared_ptr<QMMixerSource> mixTracks(const std::vector<std::shared_ptr<QMTrack>> &tracks);
    /// Does the same with one or two channels.
    static std::shared_ptr<QMMixerSource> mixTracks(const std::vector<std::shared_ptr<QMTrack>> &tracks,
                                                    int channels);

    platform::StreamDescription format() const override { return _format; }
    bool handlesFormat(const platform::StreamDescription &format) const override { return format == _format; }
    platform::StreamDescription closestFormatTo(const platform::StreamDescription &) const override {
        return _format;
    }
    void start() override;
    void stop() override;
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    std::optional<platform::Error> error() const override;
    int64_t approximateFrames() const override;
    double approximatePos() const override;
    int64_t currentPos() const override { return _position; }

private:
    struct Voice {
        Input input;
        platform::AudioBlock block;
        int64_t frames = 0; ///< valid frames in the block
    };

    const platform::StreamDescription _format;
    std::vector<Voice> _voices;
    int64_t _position = 0;
};
