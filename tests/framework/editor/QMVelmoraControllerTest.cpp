#include "framework/editor/QMVelmoraController.h"

#include "framework/base/SettingsColor.h"
#include "platform/system/UserDefaults.h"

#include <QApplication>
#include <QPalette>
#include <gtest/gtest.h>

using platform::UserDefaults;

TEST(QMVelmoraController, DarkAppearanceHasItsOwnColoursWhereTheyAreSet) {
    const QPalette usual = QApplication::palette();
    UserDefaults &defaults = UserDefaults::standard();
    defaults.registerDefaults(
        {{"QMWaveformColor", colorToMap(Qt::blue)}, {"QMColorWithoutDark", colorToMap(Qt::red)}});
    defaults.setValue("QMWaveformColor-Dark", QVariantMap{{"r", 1}, {"g", 1}, {"b", 0}});

    QApplication::setPalette(QPalette(Qt::white));
    EXPECT_EQ(QMVelmoraController::colorForKey("QMWaveformColor").name(), "#0000ff");
    QApplication::setPalette(QPalette(Qt::black));
    EXPECT_EQ(QMVelmoraController::colorForKey("QMWaveformColor").name(), "#ffff00");
    EXPECT_EQ(QMVelmoraController::colorForKey("QMColorWithoutDark").name(), "#ff0000");
    EXPECT_FALSE(QMVelmoraController::colorForKey("QMNoSuchColor").isValid());
    QApplication::setPalette(usual);
}
