#pragma once

#include "framework/effects/SmoothChange.h"
#include "framework/sources/QMLiveEffect.h"
#include "framework/sources/QMSoundGenerator.h"

#include <array>
#include <span>

/// The base of tones, which are the same in all channels. A Tone is a value with everything that is needed to
/// write its frames from any position on:
///
///     void fill(std::span<float> frames, int64_t position, double rate) const;
template <class Tone> class QMToneGenerator : public QMLiveEffect<Tone, QMSoundGenerator> {
    using Base = QMLiveEffect<Tone, QMSoundGenerator>;

public:
    QMToneGenerator(const Tone &tone, int64_t length) : Base(tone, length), _tone(tone) {}

    std::shared_ptr<QMEffectSource> another() const override {
        return std::make_shared<QMToneGenerator>(*this);
    }
    /// Copies the generator for another().
    QMToneGenerator(const QMToneGenerator &other) :
        Base(other.settings(), static_cast<const QMSoundGenerator &>(other)), _tone(other.settings()) {}

    /// Starts with the current tone, even if another one was set at first.
    void start() override {
        Base::start();
        _tone = SmoothChange<Tone>(this->settings());
    }

protected:
    void generate(float *samples, int channels, int64_t frames) override {
        _tone.follow(this->settings());
        for (int64_t done = 0; done < frames; done += Block) {
            const int64_t count = std::min(frames - done, Block);
            const int64_t position = this->currentPos() + done;
            std::array<float, Block> now, before;
            fill(_tone.now(), now, position, count);
            if (_tone.share(0) < 1) {
                fill(_tone.before(), before, position, count);
                for (int64_t i = 0; i < count; i++)
                    now[size_t(i)] = std::lerp(before[size_t(i)], now[size_t(i)], _tone.share(i));
            }
            for (int64_t i = 0; i < count; i++)
                std::fill_n(samples + (done + i) * channels, channels, now[size_t(i)]);
            _tone.advance(count);
        }
    }

private:
    static constexpr int64_t Block = 1024; ///< in frames

    void fill(const Tone &tone, std::array<float, Block> &frames, int64_t position, int64_t count) const {
        tone.fill(std::span(frames).first(size_t(count)), position, this->format().rate);
    }

    SmoothChange<Tone> _tone;
};
