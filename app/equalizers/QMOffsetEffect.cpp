#include "app/equalizers/QMOffsetEffect.h"

#include "framework/dsp/WindowFunction.h"

#include <numeric>

/// Uses long blocks with soft ends, because low tones would count as an offset otherwise.
QMOffsetEffect::QMOffsetEffect(const QString &name) : QMBlockTransformer(16384) { setEffectName(name); }

std::shared_ptr<QMEffectSource> QMOffsetEffect::another() const {
    return std::make_shared<QMOffsetEffect>(effectName());
}

void QMOffsetEffect::start() {
    QMBlockTransformer::start();
    _weights = blockWindow(WindowFunction::Hann, blockSize());
}

void QMOffsetEffect::transformData(const platform::AudioBuffers &buffers, int64_t &) {
    const auto first = _weights.begin() + soundStart(), end = _weights.begin() + soundEnd();
    const double all = std::accumulate(first, end, 0.0);
    for (int i = 0; i < buffers.count(); i++) {
        float *samples = buffers.samples<float>(i) + soundStart();
        const double offset = all > 0 ? std::inner_product(first, end, samples, 0.0) / all : *samples;
        for (auto weight = first; weight != end; ++weight)
            *samples++ -= float(offset);
    }
}
