#pragma once

#include "framework/sources/QMSoundGenerator.h"

#include <array>
#include <vector>

/// Noise that is equally strong at all frequencies. Each channel has its own.
///
/// Wherever it begins in its range, it is the same noise there.
class QMWhiteGenerator : public QMSoundGenerator {
public:
    QMWhiteGenerator(int64_t length, double deviation);

    std::shared_ptr<QMEffectSource> another() const override {
        return std::make_shared<QMWhiteGenerator>(*this);
    }
    void start() override;

protected:
    void generate(float *samples, int channels, int64_t frames) override;

private:
    void makeBlock(int64_t number, int channels);

    const double _deviation;
    const uint64_t _seed;
    std::vector<float> _block;
    int64_t _number = -1; ///< of that block
};

/// Equally strong in all octaves: it falls by 3 dB with each.
class QMPinkGenerator : public QMWhiteGenerator {
public:
    using QMWhiteGenerator::QMWhiteGenerator;

    std::shared_ptr<QMEffectSource> another() const override {
        return std::make_shared<QMPinkGenerator>(*this);
    }
    int64_t context(double) const override { return 1 << 14; } ///< until its filter has forgotten the rest
    void start() override;

protected:
    void generate(float *samples, int channels, int64_t frames) override;

private:
    std::vector<std::array<double, 7>> _state; ///< of each channel
};

/// It falls by 6 dB with each octave.
class QMBrownGenerator : public QMWhiteGenerator {
public:
    using QMWhiteGenerator::QMWhiteGenerator;

    std::shared_ptr<QMEffectSource> another() const override {
        return std::make_shared<QMBrownGenerator>(*this);
    }
    int64_t context(double rate) const override { return int64_t(rate); } ///< as above
    void start() override;

protected:
    void generate(float *samples, int channels, int64_t frames) override;

private:
    std::vector<double> _state; ///< of each channel
};
