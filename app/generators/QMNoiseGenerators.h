#pragma once

#include "framework/sources/QMSoundGenerator.h"

#include <array>
#include <vector>

/// White noise, which is equally strong at all frequencies. Each channel is different.
///
/// The noise at a position is always the same, wherever the generator starts.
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
    int64_t _number = -1; ///< the number of the block in _block
};

/// Pink noise, which is equally strong in all octaves: it falls by 3 dB per octave.
class QMPinkGenerator : public QMWhiteGenerator {
public:
    using QMWhiteGenerator::QMWhiteGenerator;

    std::shared_ptr<QMEffectSource> another() const override {
        return std::make_shared<QMPinkGenerator>(*this);
    }
    /// The frames after which the filter's state no longer depends on earlier ones.
    int64_t context(double) const override { return 1 << 14; }
    void start() override;

protected:
    void generate(float *samples, int channels, int64_t frames) override;

private:
    std::vector<std::array<double, 7>> _state; ///< for each channel
};

/// Brown noise, which falls by 6 dB per octave.
class QMBrownGenerator : public QMWhiteGenerator {
public:
    using QMWhiteGenerator::QMWhiteGenerator;

    std::shared_ptr<QMEffectSource> another() const override {
        return std::make_shared<QMBrownGenerator>(*this);
    }
    int64_t context(double rate) const override { return int64_t(rate); } ///< as for QMPinkGenerator
    void start() override;

protected:
    void generate(float *samples, int channels, int64_t frames) override;

private:
    std::vector<double> _state; ///< for each channel
};
