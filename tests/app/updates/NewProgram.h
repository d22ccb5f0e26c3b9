#pragma once

#include "platform/system/Files.h"
#include "tests/support/Judge.h"

#include <QDir>
#include <QFile>

/// Makes a folder with as much of a program as updates look at. The program writes its version into the file
/// "started" beside itself when it is started.
inline QString makeProgram(const QString &folder, const QString &version, const QString &answer) {
    EXPECT_TRUE(QDir().mkpath(folder + "/bin"));
    EXPECT_TRUE(platform::writeFile(folder + "/version", version.toUtf8() + '\n'));
    const QString program = folder + "/bin/velmora-pro";
    const QString started = QFileInfo(folder).path() + "/started";
    EXPECT_TRUE(platform::writeFile(program, QString("#!/bin/sh\n"
                                                     "[ \"$1\" = --version ] && echo %1 || echo %2 > '%3'\n")
                                                 .arg(answer, version, started)
                                                 .toUtf8()));
    EXPECT_TRUE(QFile::setPermissions(program, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner));
    return folder;
}
