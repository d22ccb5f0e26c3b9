#pragma once

#include "app/crashes/CrashReport.h"
#include "framework/dialogs/QMGenericModalController.h"

/// Asks what the user did before a crash, shows the log, and sends both to the server in the setting
/// "QMCrashReportURL".
class QMCrashReporterController : public QMGenericModalController {
    Q_OBJECT
public:
    QMCrashReporterController(const QString &application, const QString &log);

    /// Asks whether to report a crash, and then opens the dialog.
    static void prepareReport(const QString &application, const QString &log);

    void ok() override;

private:
    static void send(const CrashReport &report);

    const QString _application, _log;
};
