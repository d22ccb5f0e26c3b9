#include "platform/system/FileTypes.h"

#include <QTemporaryDir>
#include <gtest/gtest.h>
#include <sys/xattr.h>

using namespace platform;

TEST(FileTypes, LieWhereFilesFromAMacKeepThem) {
    const QTemporaryDir folder;
    const QByteArray path = QFile::encodeName(folder.filePath("sound"));
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    EXPECT_EQ(fileType(path), FileType());

    QByteArray facts = "AIFFTVOD" + QByteArray(24, '*');
    ASSERT_EQ(setxattr(path, "user.com.apple.FinderInfo", facts.data(), 32, 0), 0);
    EXPECT_EQ(fileType(path), (FileType{0x41494646, 0x54564f44}));

    setFileType(path, {0x57415645, 0x564c5052});
    ASSERT_EQ(getxattr(path, "user.com.apple.FinderInfo", facts.data(), 32), 32);
    EXPECT_EQ(facts, "WAVEVLPR" + QByteArray(24, '*'));
}
