/*
 * Stores the source of a transformer and replaces null by a source without frames, so that the
 * forwarding methods can use input() without a check.
 */
#include "framework/sources/QMBasicAudioTransformer.h"

namespace {

class NoSource : public QMAudioSource {
public:
    platform::StreamDescription format() const override { return {}; }
    bool isRunning() const override { return false; }
    bool retrieveData(const platform::AudioBuffers &, int64_t &frames) override {
        frames = 0;
        return false;
    }
};

} // namespace

QMBasicAudioTransformer::QMBasicAudioTransformer(const std::shared_ptr<QMAudioSource> &source) {
    QMBasicAudioTransformer::setSource(source);
}

void QMBasicAudioTransformer::setSource(const std::shared_ptr<QMAudioSource> &source) {
    _source = source ? source : std::make_shared<NoSource>();
    // Without a source, the previous format is kept.
    if (source)
        _format = source->format();
}
