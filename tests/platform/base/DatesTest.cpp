/*
 * Checks rounding up to the next multiple of some minutes, where a time already on a multiple
 * moves on to the following one.
 */
#include "platform/base/Dates.h"

#include <gtest/gtest.h>

TEST(Dates, ARoundedOneIsAheadOnAMultiple) {
    const auto rounded = [](const char *time, int minutes) {
        const QDateTime date(QDate(2024, 2, 29), QTime::fromString(time, "HH:mm:ss.zzz"));
        return platform::roundedDate(date, minutes).toString("dd. HH:mm:ss.zzz");
    };
    EXPECT_EQ(rounded("14:07:59.999", 5), "29. 14:10:00.000");
    EXPECT_EQ(rounded("14:10:00.000", 5), "29. 14:15:00.000");
    // Zero minutes works like a step of one minute here.
    EXPECT_EQ(rounded("14:07:01.001", 0), "29. 14:08:00.000");
    // The step crosses midnight and the end of February in a leap year.
    EXPECT_EQ(rounded("23:46:00.500", 30), "01. 00:00:00.000");
}
