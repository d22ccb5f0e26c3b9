#pragma once

#include "framework/dsp/TimeStretcher.h"
#include "framework/sources/QMLiveEffect.h"
#include "platform/audio/Resampler.h"

#include <QVariantMap>
#include <cmath>

/// How many times as high and as fast a sound gets.
struct QMTimePitch {
    double pitch = 1;
    double speed = 1;
    TimeStretcher::Quality quality = TimeStretcher::Quality::Best;

    QMTimePitch() = default;
    /// Of "pitch", "speed" and "quality", which is 2 or more for the best. A ratio that isn't possible counts
    /// as 1, which changes nothing.
    explicit QMTimePitch(const QVariantMap &parameters);
    static bool isPossible(const QVariantMap &parameters);

    /// Of the sound, before it is read as much faster as it gets higher.
    double stretch() const { return pitch / speed; }
};

/// The base of QMTimePitchEffect, which knows the settings of the moment.
class QMTimePitchTransformer : public QMFloatTransformer {
public:
    /// For a preview: the settings may change while it plays, and nothing clicks. Before start().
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

    // Each fills the buffers as far as there is sound, and answers how many frames that are.
    int64_t pull(const platform::AudioBuffers &buffers, int64_t frames);
    int64_t stretched(const platform::AudioBuffers &buffers, int64_t frames);
    int64_t resampled(const platform::AudioBuffers &buffers, int64_t frames);
    int64_t resample(int64_t count, const platform::AudioBuffers &to, int64_t room);
    int64_t untilEnd(const platform::AudioBuffers &buffers, int64_t came, int64_t frames) const;

    bool _realTime = false;
    QMTimePitch _now;
    std::unique_ptr<TimeStretcher> _stretcher;    ///< null: none is needed
    std::vector<platform::Resampler> _resamplers; ///< of each channel; none are needed while the pitch stays
    platform::AudioBlock _stretched;              ///< on its way to them
    int64_t _first = 0;                           ///< position in the source of the first frame
    int64_t _pulled = 0, _given = 0;              ///< frames
    bool _ended = false;                          ///< the source
    bool _isLast = false;                         ///< what the resamplers have
    platform::AudioBlock _before;                 ///< in the last quality, to fade from,
    int64_t _faded = 0;                           ///< and how much of it has gone by
};

/// Changes the pitch of a sound, its speed, or both. What isn't needed for that is left out, so neutral
/// settings give the samples back as they are.
class QMTimePitchEffect : public QMLiveEffect<QMTimePitch, QMTimePitchTransformer> {
public:
    explicit QMTimePitchEffect(const QMTimePitch &settings);

    int64_t lengthOf(int64_t frames) const override { return std::llround(double(frames) / _speed); }
    int64_t approximateFrames() const override { return lengthOf(QMLiveEffect::approximateFrames()); }

protected:
    const QMTimePitch &wanted() const override { return settings(); }

private:
    const double _speed; ///< in the beginning
};
