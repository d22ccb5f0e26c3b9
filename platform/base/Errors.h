#pragma once

#include "platform/base/Result.h"

namespace platform {

/// Both return an error of the editor's own. The code is one of the system (errno), or an older one that
/// stored files and plug-ins still use; the text explains it to the user.
Error errorWithCode(int code);
Error errorWithText(const QString &text, int code = -1);

/// Returns the error of the system call that has just failed, from errno.
Error lastSystemError();

} // namespace platform
