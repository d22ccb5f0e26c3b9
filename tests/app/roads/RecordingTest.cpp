#include "tests/app/roads/Roads.h"

TEST_F(Roads, RecordIntoATrack) {
    devices.setSound("microphone", [](int channel, int64_t) { return channel == 0 ? 0.25F : 0; });
    choose(*_document->window(), "Playback", "Record to New Track...");
    auto *panel = _document->window()->findChild<QWidget *>("RecordPanel");
    ASSERT_TRUE(panel);
    // Stops the countdown to the recording.
    click(panel, "Pause");
    click(panel, "Record");
    for (int i = 0; i < 10; i++) {
        devices.run(0.05);
        QCoreApplication::processEvents();
    }
    click(panel, "Stop");
    ASSERT_TRUE(comesTrue([&] {
        devices.run(0.05);
        return _document->tracks().size() == 2;
    }));
    const QMSoundData recorded = _document->tracks().back()->sound()->data();
    ASSERT_GT(recorded.length(), 10'000);
    EXPECT_NEAR(samplesOf(recorded)[10'000], 8192, 1);
}
