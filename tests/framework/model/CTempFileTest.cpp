#include "framework/model/CTempFile.h"

#include "platform/system/Files.h"
#include "platform/system/Folders.h"
#include "tests/support/ComesTrue.h"

#include <QApplication>
#include <QDirIterator>
#include <QFile>
#include <QMessageBox>
#include <QStandardPaths>
#include <gtest/gtest.h>

TEST(CTempFile, GivesBackWhatACrashLeftAndNothingThatIsInUse) {
    const QString folder = *platform::temporaryFolder() + '/';
    ASSERT_TRUE(platform::writeFile(folder + "Temp_Velm_000042.velmoratemp", "lost sound"));
    ASSERT_TRUE(platform::writeFile(folder + "Temp_Velm_000043.velmoratemp", ""));
    ASSERT_TRUE(platform::writeFile(folder + "somebody else's", "notes"));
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

TEST(CTempFile, TellsWhereTheSoundIsWithoutATrash) {
    const QString folder = *platform::temporaryFolder() + '/';
    const QString trash = QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) + "/Trash";
    const bool isThere = QFile::rename(trash, trash + " before");
    QDir().mkpath(QFileInfo(trash).path());
    ASSERT_TRUE(platform::writeFile(trash, "no folder"));
    ASSERT_TRUE(platform::writeFile(folder + "Temp_Velm_000044.velmoratemp", "sound without a Trash"));

    CTempFile::CleanTempFiles();
    const QStringList recovered = QDir(folder + "Recovered").entryList({"*Temp_Velm_000044*"});
    EXPECT_EQ(recovered.size(), 1);
    QString told;
    EXPECT_TRUE(comesTrue([&] {
        if (auto *alert = qobject_cast<QMessageBox *>(QApplication::activeModalWidget())) {
            told = alert->informativeText();
            alert->accept();
        }
        return told.contains(folder + "Recovered"); // another may still be told of the test before
    }));
    EXPECT_TRUE(told.contains(folder + "Recovered")) << told.toStdString();
    QFile::remove(trash);
    if (isThere)
        QFile::rename(trash + " before", trash);
}
