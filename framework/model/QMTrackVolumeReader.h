#pragma once

#include "framework/model/QMSoundSelection.h"
#include "framework/sources/QMAudioSource.h"

class QMEffectChain;
class QMTrack;

/// A source that delivers a track as it sounds, with its effects and envelopes: floats, with a buffer for
/// each channel.
///
/// The range is in frames of the timeline, at the track's rate. It is silent where the track has no sound.
class QMTrackVolumeReader : public QMAudioSource {
public:
    enum Loudness {
        Envelopes, ///< applies only the envelopes
        AsHeard    ///< applies also the track's volume and mute
    };
    /// Delivers one or two channels, whatever number the sound has.
    QMTrackVolumeReader(const std::shared_ptr<const QMTrack> &track, const QMSoundSelection &range,
                        int channels, Loudness loudness);
    /// Delivers the whole track, beginning with its first frame.
    explicit QMTrackVolumeReader(const std::shared_ptr<const QMTrack> &track);

    platform::StreamDescription format() const override { return _format; }
    bool handlesFormat(const platform::StreamDescription &format) const override { return format == _format; }
    void start() override;
    void stop() override { _input->stop(); }
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    std::optional<platform::Error> error() const override { return _input->error(); }
    int64_t approximateFrames() const override { return _range.length(); }
    double approximatePos() const override { return _input->approximatePos(); }
    int64_t currentPos() const override { return _position; }

private:
    std::pair<float, float> gainsAt(int64_t frame) const;
    void applyGains(const platform::AudioBuffers &buffers, int64_t frames) const;

    const std::shared_ptr<const QMTrack> _track;
    const QMSoundSelection _range;
    const Loudness _loudness;
    const platform::StreamDescription _format;
    const std::shared_ptr<QMEffectChain> _effects; ///< null if the track has no effects
    const std::shared_ptr<QMAudioSource> _input;
    float _volume = 1;
    int64_t _position;
};
