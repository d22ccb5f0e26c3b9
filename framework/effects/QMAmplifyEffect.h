#pragma once

#include "framework/effects/QMGainEffect.h"

#include <QVariantMap>

/// Makes sound louder or quieter, at once or, at both ends of the range, over a time.
class QMAmplifyEffect : public QMGainEffect {
public:
    explicit QMAmplifyEffect(double factor) : _factor(factor) {}
    /// "level" is the factor; with "fading" it is reached in "duration" seconds, on a straight line or, with
    /// another "type" than 0, smoothly.
    explicit QMAmplifyEffect(const QVariantMap &settings);

    std::shared_ptr<QMEffectSource> another() const override {
        return std::make_shared<QMAmplifyEffect>(*this);
    }
    void start() override;

protected:
    void findGains(int64_t position, std::span<float> gains) const override;

private:
    double gainAt(int64_t frame) const;

    double _factor;
    double _seconds = -1; ///< below 0: at once
    bool _smooth = false;
    int64_t _fading = 0; ///< frames, once it has started
};
