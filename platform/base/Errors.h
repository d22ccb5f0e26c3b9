#pragma once

#include "platform/base/Result.h"

namespace platform {

/// An error of the editor's own. The code is one of the system (errno), or an older one that stored files and
/// plug-ins still use; the text says what it means for the user.
Error errorWithCode(int code);
Error errorWithText(const QString &text, int code = -1);

/// What the system call that has just failed reported.
Error lastSystemError();

} // namespace platform
