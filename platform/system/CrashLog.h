#pragma once

#include "platform/base/Result.h"

#include <QByteArray>
#include <QString>

namespace platform {

/// Programs that crash leave a log here, in files whose names begin with theirs.
QString crashLogFolder();

/// From now on a crash of this program writes into a file in that folder what it was at. The file exists from
/// the start, is locked as long as the program lives, and goes at an orderly end or, where the program was
/// ended from outside, at the next start. Not for builds with sanitizers, which tell more themselves.
Result<> startCrashLog();

/// What a file in that folder tells of a crash. Empty: its program still runs, or did not crash.
QByteArray readCrashLog(const QString &path);

} // namespace platform
