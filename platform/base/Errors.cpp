#include "platform/base/Errors.h"

#include <QCoreApplication>
#include <cerrno>
#include <system_error>

namespace platform {

namespace {

const char Domain[] = "QMVelmoraError";

struct Texts {
    Q_DECLARE_TR_FUNCTIONS(Errors)
};

QString textForCode(int code) {
    switch (code) {
    case EPERM:
    case EACCES:
    case EROFS:
    case -5000:
    case -5031:
        return Texts::tr("Permissions error: Access denied for this operation. Make sure that you have the "
                         "required privileges to access this folder.");
    case EFBIG:
        return Texts::tr("The file is too large.");
    case ENOSPC:
    case -33:
        return Texts::tr("Disk full.");
    case -34:
        return Texts::tr("Directory full.");
    case ESPIPE: // a pipe or a device, which has no positions
        return Texts::tr("This is not a file.");
    case EIO:
    case -1:
        return Texts::tr("The file could not be read or written.");
    }
    if (code > 0)
        return QString::fromLocal8Bit(std::generic_category().message(code));
    return Texts::tr("An unknown error occurred.");
}

} // namespace

Error errorWithCode(int code) { return {Domain, code, textForCode(code)}; }

Error errorWithText(const QString &text, int code) { return {Domain, code, text}; }

Error lastSystemError() { return errorWithCode(errno); }

} // namespace platform
