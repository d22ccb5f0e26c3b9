#pragma once

#include "tests/support/Judge.h"

#include <QGuiApplication>

/// For tests of dragging, which Qt supports only on a screen. Returns true if the tests of the filter have
/// been run on a virtual screen, so that the caller has nothing more to do.
inline bool ranOnScreen(const QString &filter) {
    if (QGuiApplication::platformName() != "offscreen")
        return false;
    qputenv("QT_QPA_PLATFORM", "xcb");
    qputenv("ASAN_OPTIONS", "detect_leaks=0"); // in libraries of the X server
    outputOf("xvfb-run", {"-a", QCoreApplication::applicationFilePath(), "--gtest_filter=" + filter});
    return true;
}
