#include "tests/app/roads/Roads.h"
#include "tests/support/FakeDevices.h"

TEST_F(Roads, RecordIntoATrack) {
    FakeDevices devices;
    devices.setSound("microphone", [](int, int64_t) { return 0.25F; });
    choose(*_document->window(), "Playback", "Record to New Track...");
    click(_document->window(), "Record");
    for (int i = 0; i < 10; i++) {
        devices.run(0.05);
        QCoreApplication::processEvents();
    }
    click(_document->window(), "Stop");
    ASSERT_TRUE(comesTrue([&] {
        devices.run(0.05);
        return _document->tracks().size() == 2;
    }));
    const QMSoundData recorded = _document->tracks().back()->sound()->data();
    ASSERT_GT(recorded.length(), 10'000);
    EXPECT_NEAR(samplesOf(recorded)[10'000], 8192, 1);
}
