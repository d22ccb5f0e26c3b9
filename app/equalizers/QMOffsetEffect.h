#pragma once

#include "framework/dsp/QMBlockTransformer.h"

/// Removes a constant offset of the samples, and follows it if it drifts.
class QMOffsetEffect : public QMBlockTransformer {
public:
    explicit QMOffsetEffect(const QString &name);

    std::shared_ptr<QMEffectSource> another() const override;
    void start() override;
    void transformData(const platform::AudioBuffers &buffers, int64_t &frames) override;

private:
    std::vector<float> _weights;
};
