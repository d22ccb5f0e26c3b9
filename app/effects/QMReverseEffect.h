#pragma once

#include "framework/model/QMSoundSelection.h"
#include "framework/sources/QMBasicAudioTransformer.h"

/// Delivers the samples of its range from the last frame to the first, without converting them. Its source
/// must be able to jump.
class QMReverseEffect : public QMBasicAudioTransformer {
public:
    bool reverses() const override { return true; }
    std::shared_ptr<QMEffectSource> another() const override { return std::make_shared<QMReverseEffect>(); }

    void setSelection(const QMSoundSelection &range) override { _range = range; }
    void start() override;
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    double approximatePos() const override;
    int64_t currentPos() const override { return _position; }
    void jumpTo(int64_t position) override { _position = position; }

private:
    QMSoundSelection _range;
    int64_t _position = 0; ///< the position behind the next frame
};
