#include "app/crashes/QMCrashReporterController.h"

#include "framework/services/QMErrorPresenter.h"
#include "platform/events/Threads.h"
#include "platform/network/Http.h"
#include "platform/system/UserDefaults.h"

#include <QDialogButtonBox>
#include <QFontDatabase>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <QPushButton>
#include <pwd.h>
#include <unistd.h>

static constexpr int64_t MostBytesOfAnswer = 1 << 20;

/// Returns the user's full name, which is the first of several entries in the account's description.
static QString userName() {
    const passwd *account = getpwuid(getuid());
    return account ? QString::fromLocal8Bit(account->pw_gecos).section(',', 0, 0) : QString();
}

QMCrashReporterController::QMCrashReporterController(const QString &application, const QString &log) :
    QMGenericModalController("CrashWindow"), _application(application), _log(log) {
    findChild<QDialogButtonBox *>()->button(QDialogButtonBox::Ok)->setText(tr("Submit"));
    findChild<QLineEdit *>("name")->setText(userName());
    auto *text = findChild<QPlainTextEdit *>("log");
    text->setFont(QFontDatabase::systemFont(QFontDatabase::FixedFont));
    text->setPlainText(log);
    resize(500, 540);
}

void QMCrashReporterController::prepareReport(const QString &application, const QString &log) {
    QMErrorPresenter::showInfo(
        {.message = tr("Velmora Pro quit unexpectedly"),
         .description = tr("A report helps to mend the fault. You see it before it is sent."),
         .buttons = {tr("Submit"), tr("Cancel")}},
        nullptr, [=](QMErrorPresenter::Answer answer) {
            if (answer == QMErrorPresenter::First)
                (new QMCrashReporterController(application, log))->runModalWithParent(nullptr);
        });
}

void QMCrashReporterController::ok() {
    send({.application = _application,
          .log = _log,
          .notes = findChild<QPlainTextEdit *>("notes")->toPlainText(),
          .name = findChild<QLineEdit *>("name")->text().trimmed(),
          .email = findChild<QLineEdit *>("email")->text().trimmed()});
    QMGenericModalController::ok();
}

/// Sends the report in the background. If the server can't be reached, the user's text is kept.
void QMCrashReporterController::send(const CrashReport &report) {
    const auto &defaults = platform::UserDefaults::standard();
    const platform::HttpRequest request = {.url = QUrl(defaults.string("QMCrashReportURL")),
                                           .form = report.form(defaults.string("QMCrashReportAddress"),
                                                               defaults.string("QMCrashReportKey").toUtf8())};
    platform::async([=] {
        // The answer is ignored, but received completely, because the server may need that time.
        int64_t received = 0;
        const auto hearOut = [&](const platform::HttpAnswer &, const QByteArray &piece) {
            return (received += piece.size()) < MostBytesOfAnswer;
        };
        const auto sent = platform::receive(request, hearOut, {});
        if (sent)
            return void(QMErrorPresenter::showInfo({.message = tr("Thank you for your help!"),
                                                    .description = tr("Your report is on its way."),
                                                    .icon = QMessageBox::Information},
                                                   nullptr));
        QMErrorPresenter::showInfo({.message = tr("The report could not be sent"),
                                    .description = sent.error().text,
                                    .buttons = {tr("Try Again"), tr("Cancel")}},
                                   nullptr, [report](QMErrorPresenter::Answer answer) {
                                       if (answer == QMErrorPresenter::First)
                                           send(report);
                                   });
    });
}

#include "moc_QMCrashReporterController.cpp"
