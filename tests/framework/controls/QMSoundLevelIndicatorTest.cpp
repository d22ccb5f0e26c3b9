#include "framework/controls/QMSoundLevelIndicator.h"

#include <QTest>
#include <gtest/gtest.h>

namespace {

TEST(LevelPeak, IsReplacedOnceItHasFallenBelowTheLevel) {
    LevelPeak peak;
    EXPECT_TRUE(peak.take(25, 100));
    EXPECT_EQ(peak.duration(), 3.5);
    EXPECT_FALSE(peak.take(10, 101));
    EXPECT_EQ(peak.held(), 25);
    EXPECT_TRUE(peak.take(10, 102.5));
    EXPECT_EQ(peak.held(), 10);
    EXPECT_TRUE(peak.take(12.5, 102.5));
    EXPECT_EQ(peak.duration(), 1.75);
}

struct QMSoundLevelIndicatorTest : testing::Test {
    QMSoundLevelIndicatorTest() { meter.resize(250, 16); }
    bool isLit(int x) { return meter.grab().toImage().pixelColor(x, 4).value() > 200; }

    QMSoundLevelIndicator meter;
};

TEST_F(QMSoundLevelIndicatorTest, IsLitUpToTheLevelAndShowsThePeakForAWhile) {
    meter.setValue(2);
    EXPECT_TRUE(isLit(10));
    EXPECT_FALSE(isLit(150));
    meter.setValue(0);
    meter.resetPeak();
    meter.setValue(2);
    meter.setValue(0);
    EXPECT_FALSE(isLit(10));
    EXPECT_TRUE(isLit(18)) << "the peak at 2 is held";
    EXPECT_TRUE(QTest::qWaitFor([this] { return !isLit(18); })) << "for 0.28 s";
}

TEST_F(QMSoundLevelIndicatorTest, TakesTheLevelForThePeakWhenThatIsReset) {
    meter.setValue(40);
    EXPECT_TRUE(isLit(210));
    meter.setValue(5);
    EXPECT_TRUE(isLit(248));
    meter.resetPeak();
    EXPECT_FALSE(isLit(248));
    meter.setValue(0);
    EXPECT_TRUE(isLit(48));
}

TEST_F(QMSoundLevelIndicatorTest, RestsWhileTheLevelLooksTheSame) {
    struct Paints : QObject {
        bool eventFilter(QObject *, QEvent *event) override {
            return count += event->type() == QEvent::Paint, false;
        }
        int count = 0;
    } paints;
    meter.installEventFilter(&paints);
    meter.show();
    ASSERT_TRUE(QTest::qWaitForWindowExposed(&meter));
    const auto paintsFor = [&](const std::vector<double> &values) {
        QCoreApplication::processEvents();
        const int before = paints.count;
        for (const double value : values) {
            meter.setValue(value);
            QCoreApplication::processEvents();
        }
        return paints.count - before;
    };
    EXPECT_EQ(paintsFor({0, 0, 0}), 0);
    EXPECT_EQ(paintsFor({10, 10, 10.001, 0}), 2);
}

} // namespace
