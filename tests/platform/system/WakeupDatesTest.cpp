#include "platform/system/WakeupDates.h"
#include "platform/base/PropertyList.h"
#include "platform/system/Files.h"
#include "tests/support/Judge.h"

#include <QFile>
#include <gtest/gtest.h>

using namespace platform;

static QDateTime june(int day) { return {QDate(2027, 6, day), QTime(7, 0), Qt::UTC}; }

TEST(WakeupDates, AreSortedInAFileThatOthersCanRead) {
    EXPECT_EQ(readWakeupDates(), QList<QDateTime>());
    ASSERT_TRUE(writeWakeupDates({june(3), "soon", june(1), 5, june(2)}));
    EXPECT_EQ(readWakeupDates(), QList({june(1), june(2), june(3)}));
    EXPECT_EQ(outputOf("python3", {"-c",
                                   "import plistlib, sys; file = open(sys.argv[1], 'rb').read();"
                                   "print(file[:8], sorted(plistlib.loads(file).items()))",
                                   wakeupDatesPath()})
                  .trimmed(),
              "b'bplist00' [('FormatVersion', 1), ('QMWakeupDates', [datetime.datetime(2027, 6, 1, 7, 0), "
              "datetime.datetime(2027, 6, 2, 7, 0), datetime.datetime(2027, 6, 3, 7, 0)])]");

    ASSERT_TRUE(writeFile(wakeupDatesPath(), *writePropertyList(QVariantList{june(2), "soon", june(1)})));
    EXPECT_EQ(readWakeupDates(), QList({june(1), june(2)}));
    ASSERT_TRUE(writeFile(wakeupDatesPath(), QByteArray("damaged")));
    EXPECT_FALSE(readWakeupDates());
    QFile::remove(wakeupDatesPath());
}
