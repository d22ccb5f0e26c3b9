#pragma once

#include "framework/effects/QMGainEffect.h"

class QMProcessing;
class QMSound;

/// Fades sound in at its beginning and out at its end.
class QMFadingsEffect : public QMGainEffect {
public:
    /// The shape of the fades. The numbers are those of settings.
    enum Type { Exponential = 0, Linear = 1, Sine = 2, Smooth = 3 };

    /// Uses the type and the time that the user has chosen: "QMFadingType" and "QMFadingTime".
    QMFadingsEffect();
    explicit QMFadingsEffect(Type type) : _type(type) {}

    void setFadingType(Type type) { _type = type; }
    Type fadingType() const { return _type; }
    /// Sets the length of the sound, if the effect isn't given a range. 0 means that it doesn't end.
    void setTotalLength(int64_t frames) { setLength(frames); }
    void setInLength(int64_t frames) { _in = frames; }
    void setOutLength(int64_t frames) { _out = frames; }
    /// Set the levels at the outer and the inner end of the fades: 0 and 1 by default.
    void setOutAmpl(double level) { _outLevel = level; }
    void setInAmpl(double level) { _inLevel = level; }

    std::shared_ptr<QMEffectSource> another() const override {
        return std::make_shared<QMFadingsEffect>(*this);
    }
    void start() override;

    /// Crossfades two sounds: fades out length frames of the first while the same number of frames of the
    /// second fades in.
    static platform::Result<std::shared_ptr<QMSound>> mixFade(const std::shared_ptr<const QMSound> &first,
                                                              int64_t firstStart,
                                                              const std::shared_ptr<const QMSound> &second,
                                                              int64_t secondStart, int64_t length, Type type,
                                                              QMProcessing *task);

protected:
    void findGains(int64_t position, std::span<float> gains) const override;

private:
    double levelAt(int64_t frame) const;
    double curve(double place) const;

    Type _type;
    double _fadeTime = 0; ///< the seconds in which an exponential fade grows by the factor e
    double _steepness = 1;
    int64_t _in = 0;
    int64_t _out = 0;
    double _inLevel = 1;
    double _outLevel = 0;
};
