#include "platform/events/Threads.h"
#include "tests/app/roads/Roads.h"

#include <algorithm>
#include <cmath>

/// Tests with two seconds of a tone on two channels, both of which have a click in the middle.
class RepairRoads : public Roads {
protected:
    static constexpr int64_t Click = 44'100;

    static float tone(int64_t frame) { return 0.2F * std::sin(float(frame) / 30); }
    static QMSoundData clicked() {
        std::vector<float> samples;
        for (int64_t i = 0; i < 2 * Click; i++)
            for (int channel = 0; channel < 2; channel++)
                samples.push_back(tone(i) + (i >= Click && i < Click + 10 ? (i % 2 ? 0.3F : -0.3F) : 0));
        return dataOf(samples, 2);
    }
    /// Returns whether the click is gone from both channels.
    bool isRepaired() const {
        std::vector<float> samples(20);
        sound->readData(samples.data(), Click, 10);
        for (size_t i = 0; i < samples.size(); i++)
            if (std::abs(samples[i] - tone(Click + int64_t(i / 2))) > 0.02F)
                return false;
        return true;
    }

    const std::shared_ptr<QMSoundDocument> record = QMSoundDocument::documentFromTracks({trackOf(clicked())});
    const std::shared_ptr<QMSound> sound = record->currentTrack()->sound();
};

TEST_F(RepairRoads, FindAClickAndRepairIt) {
    activate(*record->window());
    QWidget *centre = opened("Tools", "Repair Centre");
    click(centre, "Find Next");
    ASSERT_TRUE(comesTrue([&] { return sound->selection().length() > 0; }));
    EXPECT_FALSE(isRepaired());
    click(centre, "Interpolate");
    EXPECT_TRUE(comesTrue([&] { return isRepaired(); }));
    centre->close();
}

TEST_F(RepairRoads, RepairWhatIsSelectedWithAKey) {
    activate(*record->window());
    sound->setSelection({Click - 2, Click + 12});
    QTest::keyClick(record->window()->windowHandle(), Qt::Key_R);
    EXPECT_TRUE(comesTrue([&] { return isRepaired(); }));
}
