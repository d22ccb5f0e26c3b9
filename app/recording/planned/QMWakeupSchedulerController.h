#pragma once

#include "platform/base/Result.h"

#include <QCoreApplication>
#include <QVariantList>

/// Keeps the scheduler helper informed, which starts the editor for planned recordings: now, and from each
/// login on for as long as one is planned.
class QMWakeupSchedulerController {
    Q_DECLARE_TR_FUNCTIONS(QMWakeupSchedulerController)
public:
    static QMWakeupSchedulerController &sharedInstance();

    /// Fails where the helper won't start the editor at these dates.
    platform::Result<> setWakeupDates(const QVariantList &dates);

private:
    platform::Result<> ensureSchedulerRegistered(const QString &helper);
};
