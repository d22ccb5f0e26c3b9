#pragma once

#include "platform/base/Result.h"

#include <QUrl>

/// The update server's description of the newest version.
struct VersionInfo {
    QString productVersion; ///< shown to the user
    QString bundleVersion;  ///< used for comparing versions
    QString productReleaseNotes;
    QString minSystem; ///< the oldest C library with which it runs; empty if any will do
    QUrl productURL;
    int64_t fileSize = 0; ///< in bytes; 0 if unknown
    QUrl downloadPageURL; ///< a page for the user; empty if there is none

    /// Reads the server's answer. Returns an error if a value is missing or invalid.
    static platform::Result<VersionInfo> read(const QByteArray &propertyList);

    /// Returns whether this version is newer than the given one, and runs on this system.
    bool isUpdateFor(const QString &version) const;
};

/// Compares versions. The result is less than, equal to or greater than 0. Digits are compared as numbers, so
/// 3.10 comes after 3.9.
int compareVersions(const QString &a, const QString &b);
