#include "app/crashes/CrashReport.h"

#include "app/crashes/QMCrashReporterController.h"
#include "platform/system/CrashLog.h"
#include "platform/system/Files.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/ComesTrue.h"
#include "tests/support/Judge.h"
#include "tests/support/WebServer.h"

#include <QApplication>
#include <QCryptographicHash>
#include <QDateTime>
#include <QDir>
#include <QFile>
#include <QJsonDocument>
#include <QJsonObject>
#include <QMessageBox>

/// The logs are one of a crash, one without a crash, one of another program, and one that is two days old.
TEST(CrashReport, OffersEachCrashOfTheLastDayOnce) {
    ASSERT_TRUE(QDir().mkpath(platform::crashLogFolder()));
    const struct {
        const char *name;
        QByteArray content;
        int hoursAgo;
    } logs[] = {{"Editor-1.crash", "first\nSignal:         11\n", 23},
                {"Editor-2.crash", "second\nSignal:         6\n", 1},
                {"Editor-3.crash", "ended from outside\n", 0},
                {"Editor-4.crash", "long ago\nSignal:         11\n", 25},
                {"Other-5.crash", "other\nSignal:         11\n", 0}};
    for (const auto &[name, content, hoursAgo] : logs) {
        QFile file(platform::crashLogFolder() + '/' + name);
        ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(content) > 0 && file.flush());
        ASSERT_TRUE(file.setFileTime(QDateTime::currentDateTime().addSecs(-3600 * hoursAgo),
                                     QFile::FileModificationTime));
    }
    EXPECT_TRUE(getCrashReportFor("Editor").endsWith("second\nSignal:         6\n"));
    EXPECT_TRUE(getCrashReportFor("Editor").endsWith("first\nSignal:         11\n"));
    EXPECT_EQ(getCrashReportFor("Editor"), "");
}

/// Python's own reader of mail takes the report apart.
TEST(CrashReport, ArrivesAsItWasWritten) {
    const CrashReport report = {.application = "VelmoraPro",
                                .log = QString("Signal:         11\nWörter\n").repeated(20),
                                .notes = "I chose \"50 % = half\" & waited \n=50\n" +
                                         QString("lang ärgerlich ").repeated(20),
                                .name = "Jürgen Müller",
                                .email = "jm@example.org"};
    const auto form = report.form("bugs@example.org", "secret");
    const QByteArray read = outputOf("python3", {"-c", R"(
import email, email.policy, json, sys
message = email.message_from_bytes(sys.stdin.buffer.read(), policy=email.policy.default)
text, log = message.iter_parts()
print(json.dumps({"from": message["from"], "text": text.get_content(), "name": log.get_filename(),
                  "log": log.get_content().decode(), "defects": len(message.defects + text.defects + log.defects)}))
)"},
                                     form["headers"] + "\n\n" + form["data"]);
    const QJsonObject message = QJsonDocument::fromJson(read).object();
    EXPECT_EQ(message["from"], "Bug Reporter <bugs@example.org>");
    EXPECT_EQ(message["text"].toString().trimmed(),
              ("Reported by: Jürgen Müller <jm@example.org>\n\n" + report.notes).trimmed());
    EXPECT_EQ(message["name"], "VelmoraPro.crash.ips");
    EXPECT_EQ(message["log"], report.log);
    EXPECT_EQ(message["defects"], 0);
    EXPECT_EQ(form["subject"], "Crash report for \"VelmoraPro\"");
    EXPECT_EQ(form["hash"],
              QCryptographicHash::hash(form["data"] + "secret", QCryptographicHash::Md5).toHex());
}

TEST(CrashReport, IsSentAlsoToAServerThatNeverStopsAnswering) {
    const WebServer server({{"/report", {.content = QByteArray(10'000, '.'), .endless = true}}});
    platform::UserDefaults::standard().setValue("QMCrashReportURL", server.url("/report").toString());
    QMCrashReporterController("Editor", "log").ok();
    const auto alert = [] { return qobject_cast<QMessageBox *>(QApplication::activeModalWidget()); };
    ASSERT_TRUE(comesTrue(alert));
    EXPECT_EQ(alert()->text(), "Thank you for your help!");
    alert()->close();
}
