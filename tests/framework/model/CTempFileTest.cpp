#include "framework/model/CTempFile.h"

#include "framework/model/QMDataFragment.h"
#include "platform/system/Files.h"
#include "platform/system/Folders.h"

#include <QDir>
#include <QFile>
#include <QLoggingCategory>
#include <gmock/gmock.h>
#include <sys/resource.h>

TEST(CTempFile, ACrashLeavesNothingOfSoundsThatLieElsewhere) {
    const QString folder = *platform::temporaryFolder() + '/';
    ASSERT_TRUE(platform::writeFile(folder + "Temp_Velm_000042.velmoratemp", "a part of song.wav"));
    ASSERT_TRUE(platform::writeFile(folder + "somebody else's", "notes"));
    CTempFile inUse;
    inUse.Store("live", 0, 4);

    CTempFile::CleanTempFiles({});
    EXPECT_FALSE(QFile::exists(folder + "Temp_Velm_000042.velmoratemp"));
    EXPECT_TRUE(QFile::exists(folder + "somebody else's"));
    EXPECT_TRUE(QFile::exists(inUse.GetFileRec().GetFullName()));
}

static qsizetype openFiles() { return QDir("/proc/self/fd").entryList(QDir::Files | QDir::System).size(); }

TEST(CTempFile, TakesNoMoreOfTheSystemsFilesThanItHasTo) {
    std::vector<std::unique_ptr<CTempFile>> files;
    files.push_back(std::make_unique<CTempFile>());
    rlimit allowed{};
    getrlimit(RLIMIT_NOFILE, &allowed);
    EXPECT_EQ(allowed.rlim_cur, allowed.rlim_max);

    // The sanitizer opens a file when it sees a type of object for the first time, so logging and a failing
    // file are used once before.
    QLoggingCategory::setFilterRules("*=false");
    EXPECT_FALSE(CFile(CFileRec("/missing"), CFile::ReadOnly).IsValid());
    const qsizetype before = openFiles();
    const rlimit few{rlim_t(before + 20), allowed.rlim_max};
    setrlimit(RLIMIT_NOFILE, &few);
    try {
        while (files.size() < 100)
            files.push_back(std::make_unique<CTempFile>());
        ADD_FAILURE() << "there is no limit";
    } catch (const QMStorageError &error) {
        setrlimit(RLIMIT_NOFILE, &allowed);
        EXPECT_THAT(error.what(), testing::StartsWith("So many files are open"));
    }
    QLoggingCategory::setFilterRules({});
    EXPECT_GE(files.size(), 18U);
}
