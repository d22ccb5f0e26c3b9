#include "platform/system/Machine.h"

#include "platform/system/Files.h"
#include "tests/support/OwnMounts.h"

#include <QDir>

using namespace platform;

/// The machine has four threads on two cores, and this process may use only some of them.
TEST(Machine, CountsTheCoresThatItMayUse) {
    withOwnMounts([] {
        const QString cpus = "/sys/devices/system/cpu";
        mountDisk(cpus);
        for (int thread = 0; thread < 4; ++thread) {
            const QString topology = cpus + QString("/cpu%1/topology").arg(thread);
            ASSERT_TRUE(QDir().mkpath(topology));
            ASSERT_TRUE(writeFile(topology + "/thread_siblings_list", thread % 2 ? "1,3\n" : "0,2\n"));
        }
        cpu_set_t allowed;
        CPU_ZERO(&allowed);
        CPU_SET(0, &allowed);
        CPU_SET(2, &allowed);
        ASSERT_EQ(sched_setaffinity(0, sizeof allowed, &allowed), 0);
        EXPECT_EQ(physicalCores(), 1);
        CPU_SET(1, &allowed);
        ASSERT_EQ(sched_setaffinity(0, sizeof allowed, &allowed), 0);
        EXPECT_EQ(physicalCores(), 2);
    });
}
