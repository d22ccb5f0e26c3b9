#include "app/shell/Bundles.h"

#include "framework/formats/QMSoundFormatManager.h"
#include "platform/system/Files.h"

#include <QDir>
#include <QTemporaryDir>
#include <gtest/gtest.h>

TEST(Bundles, AreLoadedWhateverLiesBesideThem) {
    const QTemporaryDir folder;
    const auto formats = [] { return QMSoundFormatManager::sharedInstance().allFormats().size(); };
    const auto add = [&](const QString &name) {
        ASSERT_TRUE(QDir(folder.path()).mkdir(name));
        ASSERT_TRUE(
            QFile::copy(builtInBundles() + "/flac.bundle/flac.so", folder.filePath(name + "/flac.so")));
    };
    ASSERT_TRUE(QDir(folder.path()).mkpath("empty.bundle"));
    ASSERT_TRUE(QDir(folder.path()).mkpath("damaged.bundle"));
    ASSERT_TRUE(platform::writeFile(folder.filePath("damaged.bundle/damaged.so"), "no library"));
    const size_t before = formats();
    add("flac.plugin");
    loadBundles(folder.path());
    loadBundles(folder.filePath("missing"));
    EXPECT_EQ(formats(), before);

    add("flac.bundle");
    loadBundles(folder.path());
    EXPECT_EQ(formats(), before + 1);
}
