#pragma once

#include "framework/sources/QMEffectUnit.h"

#include <deque>
#include <vector>

/// An effect unit that supports only one number of channels and delays the sound. As an echo, it doesn't
/// report the delay as its latency. The left channel becomes louder by a half, and the right one quieter.
class LateUnit : public QMEffectUnit {
public:
    explicit LateUnit(int64_t latency, int channels = 2, bool isEcho = false) :
        _latency(latency), _channels(channels), _isEcho(isEcho) {}

    QString name() const override { return QString("Late %1").arg(_latency); }
    QVariantMap settings() const override { return {{"width", _width}}; }
    void setSettings(const QVariantMap &settings) override { _width = settings["width"].toFloat(); }

    bool initialiseWithFormat(const platform::StreamDescription &format) override {
        _waiting.assign(format.channels, std::deque<float>(size_t(_latency)));
        return int(format.channels) == _channels;
    }
    int64_t latency() const override { return _isEcho ? 0 : _latency; }
    void process(const platform::AudioBuffers &buffers, int64_t frames) override {
        for (int channel = 0; channel < buffers.count(); channel++) {
            std::deque<float> &waiting = _waiting[size_t(channel)];
            for (int64_t i = 0; i < frames; i++) {
                float &sample = buffers.samples<float>(channel)[i];
                waiting.push_back(sample * (1 + (channel == 0 ? _width : -_width)));
                sample = waiting.front();
                waiting.pop_front();
            }
        }
    }

protected:
    std::shared_ptr<QMEffectUnit> another() const override {
        return std::make_shared<LateUnit>(_latency, _channels, _isEcho);
    }

private:
    const int64_t _latency;
    const int _channels;
    const bool _isEcho;
    float _width = 0.5F;
    std::vector<std::deque<float>> _waiting;
};
