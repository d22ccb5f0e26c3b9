#pragma once

#include "framework/sources/QMEffectUnit.h"

/// An effect that makes a track louder or quieter.
class Gain : public QMEffectUnit {
public:
    explicit Gain(float factor) : _factor(factor) {}
    std::shared_ptr<QMEffectUnit> copy() const override { return std::make_shared<Gain>(_factor); }
    bool initialiseWithFormat(const platform::StreamDescription &) override { return true; }
    void process(const platform::AudioBuffers &buffers, int64_t frames) override {
        for (int channel = 0; channel < buffers.count(); channel++)
            for (int64_t i = 0; i < frames; i++)
                buffers.samples<float>(channel)[i] *= _factor;
    }
    void reset() override {}
    QStringList archivedClasses() const override { return {"Gain"}; }
    void encode(platform::ArchiveEncoder &) const override {}

private:
    const float _factor;
};
