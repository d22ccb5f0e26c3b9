#include "framework/controls/QMTapController.h"

#include <gtest/gtest.h>

namespace {

using Tempo = std::optional<double>;

/// Returns the tempo after the last of several taps, with the given milliseconds between them.
Tempo tempoOf(std::initializer_list<int> intervals) {
    QMTapController controller;
    int64_t now = 5'000'000;
    Tempo tempo = controller.tap(now);
    for (const int interval : intervals)
        tempo = controller.tap(now += interval * 1000);
    return tempo;
}

TEST(QMTapController, TellsTheTempoFromTheFifthSteadyTapOn) {
    EXPECT_EQ(tempoOf({500, 500, 500}), Tempo());
    EXPECT_EQ(tempoOf({500, 500, 500, 500}), Tempo(120));
    EXPECT_EQ(tempoOf({500, 500, 500, 500, 1000, 500, 500, 500}), Tempo()) << "a pause begins a new series";
    EXPECT_EQ(tempoOf({700, 700, 500, 500, 500, 500, 500, 500, 500, 500, 500, 500}), Tempo(120))
        << "the latest ten intervals count";
    EXPECT_EQ(tempoOf({500, 500, 100, 500}), Tempo()) << "one is far too early";
    EXPECT_EQ(tempoOf({100, 100, 100, 100, 100}), Tempo()) << "nobody taps like that";
}

} // namespace
