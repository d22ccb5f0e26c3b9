#include "platform/events/Threads.h"
#include "tests/app/roads/Roads.h"

#include <cmath>

TEST_F(Roads, RepairAClick) {
    std::vector<float> samples;
    for (int i = 0; i < 88'200; i++)
        samples.push_back(0.2F * std::sin(float(i) / 30));
    const std::vector<float> clean = samples;
    for (size_t i = 44'100; i < 44'110; i++)
        samples[i] += i % 2 ? 0.3F : -0.3F;
    const auto record = QMSoundDocument::documentFromTracks({trackOf(dataOf(samples))});
    activate(*record->window());
    QWidget *centre = opened("Tools", "Repair Centre");
    click(centre, "Find Next");
    const auto sound = record->currentTrack()->sound();
    ASSERT_TRUE(comesTrue([&] { return sound->selection().length() > 0; }));
    click(centre, "Interpolate");
    EXPECT_TRUE(comesTrue([&] {
        sound->readData(samples.data(), 0, int64_t(samples.size()));
        return std::abs(samples[44'105] - clean[44'105]) < 0.02F;
    }));
    centre->close();
}
