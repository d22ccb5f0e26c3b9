#pragma once

#include <QLoggingCategory>

namespace platform {

/// The log for developers: qCInfo(logger) << "…". Users never need its messages.
Q_DECLARE_LOGGING_CATEGORY(logger)

} // namespace platform
