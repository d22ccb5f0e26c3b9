#include "framework/model/CTempFile.h"

#include "platform/system/Files.h"
#include "platform/system/Folders.h"

#include <QFile>
#include <gtest/gtest.h>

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
