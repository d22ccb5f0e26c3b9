#pragma once

#include "app/crashes/CrashReport.h"
#include "framework/dialogs/QMGenericModalController.h"

/// Asks the user what led to a crash, shows the log that goes with it, and sends both to the server that the
/// setting "QMCrashReportURL" names.
class QMCrashReporterController : public QMGenericModalController {
    Q_OBJECT
public:
    QMCrashReporterController(const QString &application, const QString &log);

    /// Asks whether the user wants to report a crash, and opens the dialog if so.
    static void prepareReport(const QString &application, const QString &log);

    void ok() override;

private:
    static void send(const CrashReport &report);

    const QString _application, _log;
};
