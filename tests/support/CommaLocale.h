#pragma once

#include "tests/support/Judge.h"

#include <QTemporaryDir>
#include <clocale>
#include <cstdio>

/// While this object exists, the locale is German, and the C library writes 1.5 as 1,5.
class CommaLocale {
public:
    CommaLocale() {
        outputOf("localedef", {"-i", "de_DE", "-f", "UTF-8", _locales.filePath("de_DE.UTF-8")});
        qputenv("LOCPATH", _locales.path().toUtf8());
        qputenv("LC_ALL", "de_DE.UTF-8");
        setlocale(LC_ALL, "");
        char text[8];
        snprintf(text, sizeof text, "%.1f", 1.5);
        EXPECT_STREQ(text, "1,5");
    }
    ~CommaLocale() {
        qputenv("LC_ALL", _previous);
        qunsetenv("LOCPATH");
        setlocale(LC_ALL, "");
    }

private:
    QTemporaryDir _locales;
    QByteArray _previous = qgetenv("LC_ALL");
};
