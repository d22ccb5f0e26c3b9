#include "app/crashes/CrashReport.h"

#include "platform/system/CrashLog.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QDir>
#include <QSysInfo>

static constexpr const char *Boundary = "VelmoraCrashReport_3x7";

/// Returns the name that earlier editions used for the processor's architecture.
static QString currentArchitecture() {
    const QString name = QSysInfo::currentCpuArchitecture();
    return name == "x86_64" ? "i386_64" : name == "i386" ? "i386" : "unknown";
}

QString getCrashReportFor(const QString &application) {
    const QDir folder(platform::crashLogFolder());
    const QDateTime yesterday = QDateTime::currentDateTime().addDays(-1);
    for (const QFileInfo &file : folder.entryInfoList({application + "*.crash"}, QDir::Files, QDir::Time)) {
        const QByteArray log = platform::readCrashLog(file.filePath());
        if (!log.isEmpty() && file.lastModified() > yesterday &&
            QFile::rename(file.filePath(), file.filePath() + "-reported"))
            return QString("Architecture:   %1\nDate/Time:      %2\n%3")
                .arg(currentArchitecture(), file.lastModified().toString(Qt::ISODate),
                     QString::fromUtf8(log));
    }
    return {};
}

/// Encodes the text in lines of at most 76 characters.
static QByteArray quotedPrintable(const QByteArray &text) {
    constexpr int MostLetters = 76;
    QByteArray quoted;
    qsizetype lineStart = 0;
    for (qsizetype index = 0; index < text.size(); ++index) {
        const char letter = text[index];
        if (letter == '\n') {
            quoted += '\n';
            lineStart = quoted.size();
            continue;
        }
        const bool isBlankAtEnd = letter == ' ' && (index + 1 == text.size() || text[index + 1] == '\n');
        const bool isPlain = letter >= ' ' && letter <= '~' && letter != '=' && !isBlankAtEnd;
        const QByteArray code =
            isPlain ? QByteArray(1, letter) : '=' + QByteArray(1, letter).toHex().toUpper();
        if (quoted.size() - lineStart + code.size() >= MostLetters) {
            quoted += "=\n";
            lineStart = quoted.size();
        }
        quoted += code;
    }
    return quoted;
}

static QByteArray inLines(const QByteArray &base64) {
    constexpr int Letters = 64;
    QByteArrayList lines;
    for (qsizetype start = 0; start < base64.size(); start += Letters)
        lines += base64.mid(start, Letters);
    return lines.join("\r\n");
}

static QByteArray boundaryForFile(const QByteArray &name) {
    const QByteArray start = QByteArray("--") + Boundary + '\n';
    if (name.isEmpty())
        return start + "Content-Transfer-Encoding: quoted-printable\n"
                       "Content-Type: text/plain; charset=utf-8\n";
    return start + "Content-Disposition: attachment;\n\tfilename=\"" + name +
           "\"\nContent-Transfer-Encoding: base64\n"
           "Content-Type: application/octet-stream;\n\tx-unix-mode=0666;\n\tname=\"" +
           name + "\"\n";
}

QMap<QByteArray, QByteArray> CrashReport::form(const QString &makersAddress, const QByteArray &secret) const {
    QString text = notes;
    if (!name.isEmpty() || !email.isEmpty())
        text = QString("Reported by: %1 <%2>\n\n%3").arg(name, email, notes);
    const QByteArrayList data = {boundaryForFile({}),
                                 quotedPrintable(text.toUtf8()),
                                 "\n",
                                 boundaryForFile(application.toUtf8() + ".crash.ips"),
                                 inLines(log.toUtf8().toBase64()),
                                 QByteArray("--") + Boundary + "--"};
    const QByteArrayList headers = {
        "From: Bug Reporter <" + makersAddress.toUtf8() + '>', "X-Mailer: Velmora CrashReporter",
        QByteArray("Content-Type: multipart/mixed;\n\tboundary=") + Boundary, "Mime-Version: 1.0"};
    const QByteArray message = data.join('\n');
    return {{"data", message},
            {"headers", headers.join('\n')},
            {"subject", "Crash report for \"" + application.toUtf8() + '"'},
            {"hash", QCryptographicHash::hash(message + secret, QCryptographicHash::Md5).toHex()}};
}
