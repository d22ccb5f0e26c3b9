#include "app/window/QMScrubberController.h"

#include "app/window/QMScrubberView.h"
#include "tests/app/display/ScrollingWindow.h"
#include "tests/support/Samples.h"

#include <QSignalSpy>
#include <QTest>
#include <gtest/gtest.h>

TEST(QMScrubberController, MovesThePlayHeadAndTheWindowAlong) {
    ScrollingWindow window;
    QMScrubberController controller(window);
    controller.setTracks({trackOf(QMSoundData::silence(QMSoundQuality(44100, 2, 1), 310'000))});
    auto scrubber = std::make_unique<QMScrubberView>();
    controller.setScrubber(scrubber.get());
    scrubber->resize(310, 30);
    QSignalSpy moved(&controller, &QMScrubberController::playHeadMoved);
    QTest::mousePress(scrubber.get(), Qt::LeftButton, {}, QPoint(100, 10));
    QTest::mouseMove(scrubber.get(), QPoint(900, 10));
    ASSERT_EQ(moved.size(), 2);
    EXPECT_EQ(moved[0][0].toLongLong(), 100'000);
    EXPECT_EQ(moved[1][0].toLongLong(), 310'000);
    EXPECT_EQ(window.left, 309'500);

    // The strip deletes the scrubber when its parts are arranged anew.
    scrubber.reset();
    controller.setTracks({});
    controller.setPlayHead(5);
}
