#include "framework/model/CTempFile.h"

#include "platform/system/Folders.h"

#include <QDirIterator>
#include <QFile>
#include <gtest/gtest.h>

static void leave(const QString &path, const QByteArray &content) {
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(content);
}

TEST(CTempFile, GivesBackWhatACrashLeftAndNothingThatIsInUse) {
    const QString folder = *platform::temporaryFolder() + '/';
    leave(folder + "Temp_Velm_000042.velmoratemp", "lost sound");
    leave(folder + "Temp_Velm_000043.velmoratemp", "");
    leave(folder + "somebody else's", "notes");
    CTempFile inUse;
    ASSERT_TRUE(inUse.WriteBlock("live", 0, 4));

    CTempFile::CleanTempFiles();
    EXPECT_FALSE(QFile::exists(folder + "Temp_Velm_000042.velmoratemp"));
    EXPECT_FALSE(QFile::exists(folder + "Temp_Velm_000043.velmoratemp"));
    EXPECT_TRUE(QFile::exists(folder + "somebody else's"));
    EXPECT_TRUE(QFile::exists(inUse.GetFileRec().GetFullName()));

    int found = 0; // in the Trash
    for (QDirIterator files(qEnvironmentVariable("HOME"), QDir::Files | QDir::Hidden,
                            QDirIterator::Subdirectories);
         files.hasNext();) {
        QFile file(files.next());
        found += file.open(QFile::ReadOnly) && file.readAll() == "lost sound";
    }
    EXPECT_EQ(found, 1);
}
