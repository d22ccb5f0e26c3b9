#pragma once

#include "framework/sources/QMFloatTransformer.h"
#include "platform/events/Published.h"

#include <utility>

/// An effect whose settings may change while another thread pulls, as in a preview. The effect needs no lock
/// for them: the settings stay the same during one pull, and the next pull uses the latest ones.
///
/// Settings is a value, which should contain everything that can be calculated in advance. Effect is any kind
/// of transformer, such as one that works on spectra:
///
///     class QMEchoEffect : public QMLiveEffect<Echo> {
///         void transformData(const AudioBuffers &buffers, int64_t &frames) override { … settings().delay … }
///     };
template <class Settings, class Effect = QMFloatTransformer> class QMLiveEffect : public Effect {
public:
    /// The other arguments are passed to the constructor of Effect.
    template <class... Arguments> explicit QMLiveEffect(Settings settings, Arguments &&...arguments) :
        Effect(std::forward<Arguments>(arguments)...),
        _published(std::make_unique<const Settings>(std::move(settings))) {
        _published.read([this](const Settings &first) { _settings = &first; });
    }

    /// Thread-safe.
    void setSettings(Settings settings) {
        _published.publish(std::make_unique<const Settings>(std::move(settings)));
    }

    void start() override {
        _published.read([this](const Settings &settings) {
            _settings = &settings;
            Effect::start();
        });
    }
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override {
        return _published.read([&](const Settings &settings) {
            _settings = &settings;
            return Effect::retrieveData(buffers, frames);
        });
    }

protected:
    /// Returns the current settings. Call this only from functions that change samples, from a start() after
    /// the one here, and from another().
    const Settings &settings() const { return *_settings; }

private:
    platform::Published<Settings> _published;
    const Settings *_settings = nullptr;
};
