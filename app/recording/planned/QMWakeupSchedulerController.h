#pragma once

#include "platform/base/Result.h"

#include <QCoreApplication>
#include <QVariantList>

/// Tells the scheduler helper, which starts the editor for planned recordings, about their dates. The helper
/// is started now and, as long as a recording is planned, at each login.
class QMWakeupSchedulerController {
    Q_DECLARE_TR_FUNCTIONS(QMWakeupSchedulerController)
public:
    static QMWakeupSchedulerController &sharedInstance();

    /// Returns an error if the helper can't start the editor at these dates.
    platform::Result<> setWakeupDates(const QVariantList &dates);

private:
    platform::Result<> ensureSchedulerRegistered(const QString &helper);
};
