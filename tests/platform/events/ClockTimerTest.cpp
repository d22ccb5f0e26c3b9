#include "platform/events/ClockTimer.h"
#include "tests/support/ComesTrue.h"

#include <gtest/gtest.h>

using platform::ClockTimer;

TEST(ClockTimer, TellsOnceWhenAMomentHasCome) {
    ClockTimer timer;
    int times = 0;
    QObject::connect(&timer, &ClockTimer::timeout, [&] { times++; });
    const QDateTime soon = QDateTime::currentDateTime().addMSecs(50);
    timer.start(soon);
    EXPECT_TRUE(comesTrue([&] { return times == 1; }));
    EXPECT_GE(QDateTime::currentDateTime(), soon);

    timer.start(QDateTime::currentDateTime().addDays(-1));
    EXPECT_TRUE(comesTrue([&] { return times == 2; }));

    timer.start(QDateTime::currentDateTime().addDays(-1));
    timer.stop();
    timer.start(QDateTime::currentDateTime().addDays(40)); // more milliseconds than an int can hold
    comesTrue(
        [end = QDateTime::currentDateTime().addMSecs(100)] { return QDateTime::currentDateTime() > end; });
    EXPECT_EQ(times, 2);
}
