/*
 * Checks which colour is found for a key under a light and a dark palette, and which volume is
 * chosen for temporary files. Both depend on the user defaults, which the tests set beforehand,
 * and the colours also on the palette of the application.
 */
#include "framework/services/QMVelmoraController.h"

#include "framework/base/SettingsColor.h"
#include "platform/system/UserDefaults.h"
#include "platform/system/Volumes.h"

#include <QApplication>
#include <QDir>
#include <QPalette>
#include <QStorageInfo>
#include <gtest/gtest.h>

using platform::UserDefaults;

TEST(QMVelmoraController, DarkAppearanceHasItsOwnColoursWhereTheyAreSet) {
    const QPalette usual = QApplication::palette();
    UserDefaults &defaults = UserDefaults::standard();
    defaults.registerDefaults(
        {{"QMWaveformColor", colorToMap(Qt::blue)}, {"QMShadeColor", colorToMap(Qt::red)}});
    // Only this key gets a dark colour; the shade has none and must fall back to its usual red.
    defaults.setValue("QMWaveformColor-Dark", QVariantMap{{"r", 1}, {"g", 1}, {"b", 0}});

    QApplication::setPalette(QPalette(Qt::white));
    EXPECT_EQ(QMVelmoraController::colorForKey("QMWaveformColor").name(), "#0000ff");
    QApplication::setPalette(QPalette(Qt::black));
    EXPECT_EQ(QMVelmoraController::colorForKey("QMWaveformColor").name(), "#ffff00");
    EXPECT_EQ(QMVelmoraController::colorForKey("QMShadeColor").name(), "#ff0000");
    EXPECT_FALSE(QMVelmoraController::colorForKey("QMNoSuchColor").isValid());
    // The palette belongs to the whole application, so later tests need the old one back.
    QApplication::setPalette(usual);
}

TEST(QMVelmoraController, TemporaryFilesLieOnTheChosenVolumeOrAtHome) {
    const auto volumeFor = [](const QVariant &choice) {
        UserDefaults::standard().setValue("QMTempFilesVolumeUUID", choice);
        return QMVelmoraController::tempFilesVolume();
    };
    EXPECT_EQ(volumeFor({}), QDir::homePath());
    EXPECT_EQ(volumeFor("default"), QDir::homePath());
    EXPECT_EQ(volumeFor("1234-ABCD"), QDir::homePath()) << "not plugged in";

    const QList<platform::Volume> volumes = platform::mountedVolumes();
    ASSERT_FALSE(volumes.isEmpty());
    const platform::Volume &last = volumes.back();
    // A volume without a UUID is chosen by its path behind a prefix.
    EXPECT_EQ(volumeFor(last.uuid.isEmpty() ? "QMFakeUUID:" + last.path : last.uuid), last.path);

    const auto space = [](const QString &path) { return QStorageInfo(path).bytesAvailable(); };
    // Allows one percent, as free space may change between this measurement and those below.
    const qint64 most = space(volumeFor("largest")) * 1.01; // others write meanwhile
    // Volumes that are hidden, remote or read-only are no candidates, so they may have more space.
    for (const platform::Volume &volume : volumes)
        if (volume.browsable && volume.local && volume.isWritable())
            EXPECT_GE(most, space(volume.path)) << volume.path.toStdString();
}
