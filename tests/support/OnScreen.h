#pragma once

#include "tests/support/Judge.h"

#include <QGuiApplication>

/// Without a screen Qt drags nothing. Yes: the tests that the filter names have run on one, and the one that
/// asked is done.
inline bool ranOnScreen(const QString &filter) {
    if (QGuiApplication::platformName() != "offscreen")
        return false;
    qputenv("QT_QPA_PLATFORM", "xcb");
    qputenv("ASAN_OPTIONS", "detect_leaks=0"); // of the X server's libraries
    outputOf("xvfb-run", {"-a", QCoreApplication::applicationFilePath(), "--gtest_filter=" + filter});
    return true;
}
