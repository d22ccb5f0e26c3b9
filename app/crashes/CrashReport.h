#pragma once

#include <QByteArray>
#include <QMap>
#include <QString>

/// The newest log of the last day that tells of a crash of this program, and is offered for the first time.
/// Empty: there is none.
QString getCrashReportFor(const QString &application);

/// What the user sends.
struct CrashReport {
    QString application;
    QString log;
    QString notes, name, email; ///< may be empty

    /// The form that the server of the makers takes: a message with the log attached, and a digest of it that
    /// only those can make who know the secret.
    QMap<QByteArray, QByteArray> form(const QString &makersAddress, const QByteArray &secret) const;
};
