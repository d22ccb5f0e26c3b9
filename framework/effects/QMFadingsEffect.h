#pragma once

#include "framework/sources/QMFloatTransformer.h"

class QMProcessing;
class QMSound;

/// Fades sound in at its beginning and out at its end. Positions count from where it started.
class QMFadingsEffect : public QMFloatTransformer {
public:
    /// How the level rises. The numbers are those of settings.
    enum Type { Exponential = 0, Linear = 1, Sine = 2, Smooth = 3 };

    /// As the user likes it: "QMFadingType" and "QMFadingTime".
    QMFadingsEffect();
    explicit QMFadingsEffect(Type type) : _type(type) {}

    void setFadingType(Type type) { _type = type; }
    Type fadingType() const { return _type; }
    void setTotalLength(int64_t frames) { _total = frames; } ///< 0: it doesn't end
    void setInLength(int64_t frames) { _in = frames; }
    void setOutLength(int64_t frames) { _out = frames; }
    /// Levels between which it fades: 0 outside and 1 inside unless told otherwise.
    void setOutAmpl(double level) { _outLevel = level; }
    void setInAmpl(double level) { _inLevel = level; }

    void start() override;
    void transformData(const platform::AudioBuffers &buffers, int64_t &frames) override;

    /// A part of each of two sounds, one over the other: the first fades out while the second fades in.
    static platform::Result<std::shared_ptr<QMSound>> mixFade(const std::shared_ptr<const QMSound> &first,
                                                              int64_t firstStart,
                                                              const std::shared_ptr<const QMSound> &second,
                                                              int64_t secondStart, int64_t length, Type type,
                                                              QMProcessing *task);

private:
    double levelAt(int64_t frame) const;
    double curve(double place) const;

    Type _type;
    double _fadeTime = 0; ///< seconds in which an exponential fade grows to e times its level
    double _steepness = 1;
    int64_t _total = 0;
    int64_t _in = 0;
    int64_t _out = 0;
    double _inLevel = 1;
    double _outLevel = 0;
    int64_t _position = 0;
};
