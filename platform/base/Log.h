#pragma once

#include <QLoggingCategory>

namespace platform {

/// Messages for whoever looks into what the program did: qCInfo(logger) << "…". Users never need them.
Q_DECLARE_LOGGING_CATEGORY(logger)

} // namespace platform
