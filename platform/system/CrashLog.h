#pragma once

#include "platform/base/Result.h"

#include <QByteArray>
#include <QString>

namespace platform {

/// Returns the folder for crash logs. Each program writes files whose names begin with its own.
QString crashLogFolder();

/// Makes a crash of this program write a log into that folder. The file exists from the start and is locked
/// while the program runs. It is removed at an orderly end, or at the next start if the program was ended
/// from outside. Don't call this in builds with sanitizers, whose own reports tell more.
Result<> startCrashLog();

/// Returns the contents of a crash log, or nothing if its program still runs or did not crash.
QByteArray readCrashLog(const QString &path);

} // namespace platform
