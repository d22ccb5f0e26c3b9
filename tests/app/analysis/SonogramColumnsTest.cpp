#include "app/analysis/SonogramColumns.h"

#include "tests/support/ComesTrue.h"
#include "tests/support/Samples.h"

#include <cmath>
#include <gtest/gtest.h>
#include <mutex>
#include <numbers>

static constexpr double Rate = 44100;
static constexpr float Silent = -200;

static QMSoundData toneOf(double frequency, double amplitude, int64_t frames) {
    std::vector<float> samples(static_cast<size_t>(frames));
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = float(amplitude * std::sin(2 * std::numbers::pi * frequency * double(i) / Rate));
    return dataOf(samples);
}

static std::map<int64_t, SonogramColumn> columnsOf(const SonogramSource &source, int64_t count) {
    std::map<int64_t, SonogramColumn> columns;
    std::vector<int64_t> wanted;
    for (int64_t i = 0; i < count; ++i)
        wanted.push_back(i);
    std::mutex mutex;
    makeColumns(source, wanted, false, false, [&](int64_t index, SonogramColumn &&column) {
        const std::lock_guard lock(mutex);
        columns[index] = std::move(column);
    });
    return columns;
}

static int64_t loudestRow(const SonogramColumn &column) {
    return std::ranges::max_element(column) - column.begin();
}

/// A tone above the highest row must not appear in any other row.
TEST(SonogramColumns, ShowTonesWhereTheyAreAndNowhereElse) {
    const struct {
        double frequency;
        int jump;
        double rowsPerTone;
        int64_t row;  ///< counted from the top; -1: above the highest row
        double level; ///< in a row of many frequencies, their mean
    } cases[] = {
        {1000, 2, 0, 511 - 46, -6}, {15000, 1, 0, 511 - 348, -6}, {5512.5, 2, 5, 59, -9.8},
        {15000, 2, 0, -1, 0},       {15000, 4, 0, -1, 0},         {20000, 8, 5, -1, 0},
    };
    for (const auto &[frequency, jump, rowsPerTone, row, level] : cases) {
        const SonogramAnalysis analysis = {.jump = jump, .rowsPerTone = rowsPerTone};
        const auto columns = columnsOf({toneOf(frequency, 0.5, 50000), analysis, 500}, 100);
        const SonogramColumn &middle = columns.at(50);
        const float loudest = *std::ranges::max_element(middle);
        if (row < 0) {
            EXPECT_LT(loudest, -90) << frequency << " / " << jump;
            continue;
        }
        EXPECT_NEAR(double(loudestRow(middle)), double(row), 1) << frequency << " / " << jump;
        EXPECT_NEAR(double(loudest), level, 1.5) << frequency; // the tone may lie between two rows
    }
}

TEST(SonogramColumns, ReachBothEndsOfTheSound) {
    const auto columns = columnsOf({toneOf(1000, 0.5, 1000), {}, 100}, 12);
    EXPECT_GT(*std::ranges::max_element(columns.at(0)), -30);
    EXPECT_GT(*std::ranges::max_element(columns.at(9)), -30);
}

/// Each column covers many blocks, and a click may lie in any of them.
TEST(SonogramColumns, LookAtEveryFrame) {
    constexpr double Step = 100'000;
    for (const int64_t place : {300'000, 312'345, 351'200, 399'999}) {
        const QMSoundData quiet = QMSoundData::silence(QMSoundQuality(Rate, 4, 1), 600'000);
        const QMSoundData data = quiet.replaced(place, place + 1, dataOf<float>({1}));
        const auto columns = columnsOf({data, {}, Step}, 6);
        EXPECT_GT(*std::ranges::max_element(columns.at(3)), -70) << place;
        EXPECT_LT(*std::ranges::max_element(columns.at(1)), Silent) << place;
    }
}

/// Scrolling by half of the width needs only the other half anew.
TEST(SonogramCollector, KeepsWhatItHasWhileTheViewScrolls) {
    SonogramCollector collector([] {});
    const SonogramSource source = {toneOf(1000, 0.5, 100'000), {}, 100};
    collector.show(source, {0, 100});
    ASSERT_TRUE(comesTrue([&] { return collector.column(0) && collector.column(99); }));
    const SonogramColumn *kept = collector.column(99);
    collector.show(source, {50, 150});
    EXPECT_EQ(collector.column(99), kept);
    EXPECT_TRUE(comesTrue([&] { return collector.column(149) != nullptr; }));

    SonogramSource finer = source;
    finer.analysis.logSize = 11;
    collector.show(finer, {50, 150});
    // The analysis differs, so the old column is of no use.
    EXPECT_EQ(collector.column(99), nullptr);
}
