#pragma once

#include <QCoreApplication>
#include <QProcess>
#include <cstdlib>
#include <gtest/gtest.h>

/// A function that this test program runs in a second process, in place of its tests. Both have the same
/// settings and desktop.
class OtherProgram {
public:
    OtherProgram(const char *part, void (*play)()) : _part(part) {
        if (qgetenv(Variable) != part)
            return;
        int count = 0;
        const QCoreApplication application(count, nullptr);
        play();
        std::exit(0);
    }

    void start(QProcess &process) const {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert(Variable, _part);
        process.setProcessEnvironment(environment);
        process.start(QCoreApplication::applicationFilePath(), QStringList());
        ASSERT_TRUE(process.waitForStarted());
    }

private:
    static constexpr char Variable[] = "VELMORA_TEST_PART";
    const char *_part;
};
