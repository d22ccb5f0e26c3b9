#pragma once

#include "framework/effects/QMGainEffect.h"

#include <QVariantMap>

/// Changes the volume of sound, either at once or gradually at both ends of the range.
class QMAmplifyEffect : public QMGainEffect {
public:
    explicit QMAmplifyEffect(double factor) : _factor(factor) {}
    /// Uses "level" as the factor. With "fading", it is reached within "duration" seconds, linearly if "type"
    /// is 0 and smoothly otherwise.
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
    double _seconds = -1; ///< duration of the fades; negative for none
    bool _smooth = false;
    int64_t _fading = 0; ///< duration of the fades in frames; known once the effect has started
};
