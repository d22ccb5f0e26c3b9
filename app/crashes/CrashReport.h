#pragma once

#include <QByteArray>
#include <QMap>
#include <QString>

/// Returns the newest log of a crash of this program in the last 24 hours. Each log is returned only once.
/// Returns an empty text if there is none.
QString getCrashReportFor(const QString &application);

/// A report that the user sends.
struct CrashReport {
    QString application;
    QString log;
    QString notes, name, email; ///< may be empty

    /// Returns the form for the makers' server: a message with the log attached, and a digest of it, which
    /// can be made only with the secret.
    QMap<QByteArray, QByteArray> form(const QString &makersAddress, const QByteArray &secret) const;
};
