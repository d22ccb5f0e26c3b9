#pragma once

#include "platform/base/Result.h"

#include <QUrl>

/// What the update server says of the newest version.
struct VersionInfo {
    QString productVersion; ///< for people
    QString bundleVersion;  ///< that decides what is newer
    QString productReleaseNotes;
    QString minSystem; ///< the oldest C library that it runs on; empty: any
    QUrl productURL;
    int64_t fileSize = 0; ///< bytes; 0: the server doesn't say
    QUrl downloadPageURL; ///< a page for people; empty: there is none

    /// Refuses an answer that lacks something, or has something else in its place.
    static platform::Result<VersionInfo> read(const QByteArray &propertyList);

    /// An update for a version on this system.
    bool isUpdateFor(const QString &version) const;
};

/// Less than, equal to or greater than 0. Runs of digits count as numbers, so 3.10 comes after 3.9.
int compareVersions(const QString &a, const QString &b);
