#include "framework/model/QMSoundData.h"

#include "tests/support/Samples.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <random>

static const QMSoundQuality Mono16(44100, 2, 1);

static QMSoundData noise(std::mt19937 &random, int64_t frames) {
    std::vector<int16_t> samples(static_cast<size_t>(frames));
    // Most samples are quiet, so that a peak that was left behind after a cut would be seen.
    for (int16_t &sample : samples)
        sample = int16_t(random() % 400 ? random() % 100 : random() % 60000 - 30000);
    return dataOf(samples);
}

TEST(QMSoundData, HoldsAfterAnyEditsWhatAnArrayWouldHold) {
    std::mt19937 random(7);
    QMSoundData data(Mono16);
    std::vector<int16_t> wanted;
    std::vector<std::pair<QMSoundData, std::vector<int16_t>>> earlier;
    for (int step = 0; step < 600; step++) {
        const int64_t from = int64_t(random() % (wanted.size() + 1));
        const int64_t to =
            from + int64_t(random() % std::min<size_t>(wanted.size() - size_t(from) + 1, 5000));
        QMSoundData by(Mono16);
        switch (random() % 4) {
        case 0:
            by = noise(random, int64_t(random() % 3000));
            break;
        case 1:
            by = QMSoundData::silence(Mono16, int64_t(random() % 700));
            break;
        case 2:
            by = data.part(from / 2, from / 2 + int64_t(random() % 2000));
        }
        earlier.emplace_back(data, wanted);
        const std::vector<int16_t> inserted = samplesOf(by);
        data = data.replaced(from, to, by);
        wanted.erase(wanted.begin() + from, wanted.begin() + to);
        wanted.insert(wanted.begin() + from, inserted.begin(), inserted.end());
        ASSERT_EQ(data.length(), int64_t(wanted.size()));

        // The peak of any range misses nothing, and includes only samples in the range or close to it.
        const int64_t left = int64_t(random() % (wanted.size() + 1));
        const int64_t right = std::min(left + 1 + int64_t(random() % 9000), data.length());
        if (left < right) {
            const QMPeak peak = data.peak(0, left, right);
            const auto [low, high] = std::minmax_element(wanted.begin() + left, wanted.begin() + right);
            const auto [lowest, highest] =
                std::minmax_element(wanted.begin() + std::max<int64_t>(left - 511, 0),
                                    wanted.begin() + std::min(right + 511, data.length()));
            ASSERT_LE(peak.low, *low / 32768.F + 1e-4F) << step;
            ASSERT_GE(peak.high, *high / 32768.F - 1e-4F) << step;
            ASSERT_GE(peak.low, *lowest / 32768.F - 1e-4F) << step;
            ASSERT_LE(peak.high, *highest / 32768.F + 1e-4F) << step;
        }
    }
    ASSERT_EQ(samplesOf(data), wanted);
    for (const auto &[old, samples] : earlier)
        ASSERT_EQ(samplesOf(old), samples);
}

TEST(QMSoundData, ReadsSilenceAroundItself) {
    const QMSoundData data = dataOf<int16_t>({1, 2, 3});
    const struct {
        int64_t position;
        std::vector<int16_t> wanted;
    } cases[] = {{-2, {0, 0, 1, 2}}, {1, {2, 3, 0, 0}}, {-1, {0, 1, 2, 3, 0}},
                 {-9, {0, 0}},       {3, {0, 0}},       {99, {0}}};
    for (const auto &[position, wanted] : cases) {
        std::vector<int16_t> read(wanted.size(), 77);
        data.read(read.data(), position, int64_t(read.size()));
        EXPECT_EQ(read, wanted) << position;
    }
}
