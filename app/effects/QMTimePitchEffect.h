#pragma once

#include "framework/dsp/TimeStretcher.h"
#include "framework/sources/QMLiveEffect.h"
#include "platform/audio/Resampler.h"
#include "platform/audio/Varispeed.h"

#include <QVariantMap>
#include <cmath>
#include <optional>

/// The factors by which pitch and speed change.
struct QMTimePitch {
    double pitch = 1;
    double speed = 1;
    TimeStretcher::Quality quality = TimeStretcher::Quality::Best;

    QMTimePitch() = default;
    /// Reads "pitch", "speed" and "quality", where 2 or more stands for the best quality. Impossible factors
    /// are replaced by 1, which changes nothing.
    explicit QMTimePitch(const QVariantMap &parameters);
    static bool isPossible(const QVariantMap &parameters);

    /// The factor by which the sound is stretched. Resampling then changes its pitch, which makes it shorter
    /// again.
    double stretch() const { return pitch / speed; }
};

/// The base of QMTimePitchEffect, which provides the current settings.
class QMTimePitchTransformer : public QMFloatTransformer {
public:
    /// Prepares for a preview: settings can then change during playback without clicks. Call it before
    /// start().
    void setRealTime(bool realTime) { _realTime = realTime; }

    void start() override;
    void jumpTo(int64_t position) override;
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    void transformData(const platform::AudioBuffers &, int64_t &) override {}

protected:
    virtual const QMTimePitch &wanted() const = 0;

private:
    void prepare();
    std::unique_ptr<TimeStretcher> makeStretcher();
    void follow(QMTimePitch wanted);
    void changeQuality(TimeStretcher::Quality quality);

    // Fill the buffers, and return the number of frames. That may be less than `frames` at the end of the
    // sound.
    int64_t pull(const platform::AudioBuffers &buffers, int64_t frames);
    int64_t stretched(const platform::AudioBuffers &buffers, int64_t frames);
    int64_t gliding(const platform::AudioBuffers &buffers, int64_t frames);
    int64_t resampled(const platform::AudioBuffers &buffers, int64_t frames);
    int64_t resample(int64_t count, const platform::AudioBuffers &to, int64_t room);
    int64_t untilEnd(const platform::AudioBuffers &buffers, int64_t came, int64_t frames) const;

    bool _realTime = false;
    QMTimePitch _now;
    std::unique_ptr<TimeStretcher> _stretcher;    ///< null if the length stays the same
    std::vector<platform::Resampler> _resamplers; ///< one for each channel; none if the pitch stays the same
    platform::AudioBlock _stretched;              ///< stretched sound for the resamplers
    std::optional<platform::Varispeed> _live;     ///< replaces the resamplers in a preview
    double _pitch = 1;                            ///< the current one of a preview
    int64_t _first = 0;                           ///< the position in the source at which the sound begins
    int64_t _pulled = 0, _given = 0;              ///< frames
    bool _ended = false;                          ///< the source has ended
    bool _isLast = false;                         ///< the resamplers have got all frames
    platform::AudioBlock _before;                 ///< the sound in the previous quality, for a crossfade
    int64_t _faded = 0;                           ///< the number of its frames that have been used
};

/// Changes the pitch of a sound, its speed, or both. Steps that aren't needed are left out, so that neutral
/// settings don't change any sample.
class QMTimePitchEffect : public QMLiveEffect<QMTimePitch, QMTimePitchTransformer> {
public:
    explicit QMTimePitchEffect(const QMTimePitch &settings);

    int64_t lengthOf(int64_t frames) const override { return std::llround(double(frames) / _speed); }
    int64_t approximateFrames() const override { return lengthOf(QMLiveEffect::approximateFrames()); }

protected:
    const QMTimePitch &wanted() const override { return settings(); }

private:
    const double _speed; ///< the initial speed
};
