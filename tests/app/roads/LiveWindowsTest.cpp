#include "tests/app/roads/Roads.h"

TEST_F(Roads, WatchTheMicrophoneInEachLiveWindowAndHoldThePicture) {
    devices.setSound("microphone", [](int, int64_t frame) { return float(frame / 50 % 7) / 10; });
    for (const char *entry :
         {"Oscilloscope", "Real-Time Spectrum", "Multiband Analyzer", "Waterfall", "Real-Time Waveform"}) {
        activate(*_document->window());
        QWidget *window = opened("Analysis", entry);
        const auto moves = [&](double seconds) {
            const QImage before = window->grab().toImage();
            return comesTrue([&] { return devices.run(0.03), window->grab().toImage() != before; }, seconds);
        };
        EXPECT_TRUE(moves(10)) << entry;
        QTest::keyClick(window->windowHandle(), Qt::Key_Space);
        EXPECT_FALSE(moves(0.05)) << entry;
        window->close();
    }
}
