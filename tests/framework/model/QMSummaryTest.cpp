#include "framework/model/QMSummary.h"

#include <cmath>
#include <gtest/gtest.h>
#include <random>

/// Returns the peak of a range, widened to whole blocks of 512 frames, by looking at each sample.
static QMPeak plainPeak(const std::vector<float> &samples, int channels, int channel, int64_t from,
                        int64_t to) {
    const int64_t frames = int64_t(samples.size()) / channels;
    QMPeak peak;
    const int64_t end = std::min((to + 511) / 512 * 512, frames);
    for (int64_t i = from / 512 * 512; i < end; i++) {
        const float sample = samples[size_t(i * channels + channel)];
        peak.add({sample, sample});
    }
    return peak;
}

TEST(QMSummary, FindsThePeaksOfAnyRange) {
    std::mt19937 random(1);
    for (const int channels : {1, 2, 3, 16}) {
        const int64_t frames = 300'000;
        std::vector<float> samples(size_t(frames * channels));
        for (float &sample : samples)
            sample = std::uniform_real_distribution<float>(-0.1F, 0.1F)(random);
        for (int i = 0; i < 50; i++)
            samples[random() % samples.size()] = i % 2 ? 0.9F : -0.8F;

        QMSummary summary; // grows as that of a recording does
        for (int64_t end = 0; end < frames;) {
            const int64_t count = std::min(int64_t(random() % 6000), frames - end);
            summary.append(QMSoundQuality(44100, 4, channels), &samples[size_t(end * channels)], count);
            end += count;
        }
        for (int i = 0; i < 300; i++) {
            int64_t from = int64_t(random()) % frames, to = int64_t(random()) % frames;
            if (from > to)
                std::swap(from, to);
            const int channel = int(random()) % channels;
            const QMPeak peak = summary.peak(std::abs(channel), from, to + 1);
            const QMPeak wanted = plainPeak(samples, channels, std::abs(channel), from, to + 1);
            ASSERT_NEAR(peak.low, wanted.low, 1e-4) << channels << " channels, " << from << " to " << to;
            ASSERT_NEAR(peak.high, wanted.high, 1e-4) << channels << " channels, " << from << " to " << to;
        }
    }
}

TEST(QMSummary, ReadsEverySampleSize) {
    const int8_t one[] = {-128, 64};
    const int16_t two[] = {-32768, 16384};
    const uint8_t three[] = {0, 0, 0x80, 0, 0, 0x40};
    const float four[] = {-1, 0.5};
    const void *samples[] = {one, two, three, four};
    for (int bytes = 1; bytes <= 4; bytes++) {
        const QMPeak peak = QMSummary(QMSoundQuality(44100, bytes, 1), samples[bytes - 1], 2).peak(0, 0, 2);
        EXPECT_NEAR(peak.low, -1, 1e-4) << bytes;
        EXPECT_NEAR(peak.high, 0.5, 1e-4) << bytes;
    }
}

TEST(QMSummary, BearsWhatIsNotANumber) {
    const float samples[] = {NAN, 0.25, INFINITY, -0.25};
    const QMPeak peak = QMSummary(QMSoundQuality(44100, 4, 1), samples, 4).peak(0, 0, 4);
    EXPECT_NEAR(peak.low, -0.25, 1e-4);
    EXPECT_EQ(peak.high, 1);
    EXPECT_EQ(QMSummary(QMSoundQuality(44100, 4, 1), samples, 1).peak(0, 0, 1), (QMPeak{0, 0}));
}
