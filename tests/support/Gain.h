#pragma once

#include "framework/sources/QMEffectUnit.h"

/// An effect unit that multiplies the sound by a factor.
class Gain : public QMEffectUnit {
public:
    explicit Gain(float factor) : _factor(factor) {}
    QString name() const override { return "Gain"; }
    QVariantMap settings() const override { return {{"factor", _factor}}; }
    void setSettings(const QVariantMap &settings) override { _factor = settings["factor"].toFloat(); }
    bool initialiseWithFormat(const platform::StreamDescription &) override { return true; }
    void process(const platform::AudioBuffers &buffers, int64_t frames) override {
        for (int channel = 0; channel < buffers.count(); channel++)
            for (int64_t i = 0; i < frames; i++)
                buffers.samples<float>(channel)[i] *= _factor;
    }

protected:
    std::shared_ptr<QMEffectUnit> another() const override { return std::make_shared<Gain>(1); }

private:
    float _factor;
};
