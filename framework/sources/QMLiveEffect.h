#pragma once

#include "framework/sources/QMFloatTransformer.h"
#include "platform/events/Published.h"

#include <utility>

/// An effect whose settings may change while another thread pulls it, as those of a preview do. The effect
/// needs no lock for them: one pull sees the same settings from its beginning to its end, and the next one
/// the latest.
///
/// The settings are a value, best with all in it that can be worked out beforehand. The effect is any kind of
/// transformer, such as one that works on spectra:
///
///     class QMEchoEffect : public QMLiveEffect<Echo> {
///         void transformData(const AudioBuffers &buffers, int64_t &frames) override { … settings().delay … }
///     };
template <class Settings, class Effect = QMFloatTransformer> class QMLiveEffect : public Effect {
public:
    /// The further arguments are the effect's.
    template <class... Arguments> explicit QMLiveEffect(Settings settings, Arguments &&...arguments) :
        Effect(std::forward<Arguments>(arguments)...),
        _published(std::make_unique<const Settings>(std::move(settings))) {
        _published.read([this](const Settings &first) { _settings = &first; });
    }

    /// On any thread.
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
    /// For whatever changes samples, for a start() that has called the one here, and for another().
    const Settings &settings() const { return *_settings; }

private:
    platform::Published<Settings> _published;
    const Settings *_settings = nullptr;
};
