#pragma once

#include "platform/base/Result.h"

#include <QString>

namespace platform {

/// Programs that crash leave a log here, in files whose names begin with theirs.
QString crashLogFolder();

/// From now on a crash of this program writes into a file in that folder what it was at. The file exists from
/// the start, is locked as long as the program lives, and goes at an orderly end. Not for builds with
/// sanitizers, which tell more themselves.
Result<> startCrashLog();

/// Whether a log tells of a crash. Without it the program was ended from outside.
bool isOfCrash(const QString &log);

} // namespace platform
