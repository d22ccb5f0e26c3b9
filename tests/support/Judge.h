#pragma once

#include <QProcess>
#include <gtest/gtest.h>

/// Returns the output of another program for this input. The test fails if the program does.
inline QByteArray outputOf(const QString &program, const QStringList &arguments,
                           const QByteArray &input = {}) {
    QProcess process;
    process.start(program, arguments);
    process.write(input);
    process.closeWriteChannel();
    const bool done = process.waitForFinished(-1) && process.exitStatus() == QProcess::NormalExit;
    EXPECT_TRUE(done && process.exitCode() == 0)
        << program.toStdString() << ": " << process.readAllStandardError().toStdString();
    return process.readAllStandardOutput();
}
