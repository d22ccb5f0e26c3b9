#include "framework/base/TempFilesVolume.h"

#include "platform/system/UserDefaults.h"
#include "platform/system/Volumes.h"

#include <QDir>
#include <QStorageInfo>
#include <gtest/gtest.h>

using platform::UserDefaults;

TEST(TempFilesVolume, IsTheChosenOneOrThatOfTheHome) {
    const auto volumeFor = [](const QVariant &choice) {
        UserDefaults::standard().setValue("QMTempFilesVolumeUUID", choice);
        return tempFilesVolume();
    };
    EXPECT_EQ(volumeFor({}), QDir::homePath());
    EXPECT_EQ(volumeFor("default"), QDir::homePath());
    EXPECT_EQ(volumeFor("1234-ABCD"), QDir::homePath()) << "not plugged in";

    const QList<platform::Volume> volumes = platform::mountedVolumes();
    ASSERT_FALSE(volumes.isEmpty());
    const platform::Volume &last = volumes.back();
    EXPECT_EQ(volumeFor(last.uuid.isEmpty() ? "QMFakeUUID:" + last.path : last.uuid), last.path);

    const auto space = [](const QString &path) { return QStorageInfo(path).bytesAvailable(); };
    const qint64 most = space(volumeFor("largest")) * 1.01; // others write meanwhile
    for (const platform::Volume &volume : volumes)
        if (volume.browsable && volume.local && volume.isWritable())
            EXPECT_GE(most, space(volume.path)) << volume.path.toStdString();
}
