#include "app/updates/VersionInfo.h"

#include "platform/base/Errors.h"
#include "platform/base/PropertyList.h"
#include "platform/network/Http.h"

#include <QCoreApplication>
#include <QDir>
#include <gnu/libc-version.h>

static QString textIn(const QVariantMap &answer, const QString &key) {
    const QVariant value = answer.value(key);
    return value.typeId() == QMetaType::QString ? value.toString() : QString();
}

/// Returns an address, or an empty one if it isn't on the web.
static QUrl addressIn(const QVariantMap &answer, const QString &key) {
    const QUrl url(textIn(answer, key));
    return platform::isHttp(url) ? url : QUrl();
}

/// Reads address and size of the archive. There may be a separate one for editions with a single language.
static VersionInfo archiveIn(const QVariantMap &answer) {
    const bool hasOneLanguage = QDir(":/texts").entryList({"*.qm"}).size() <= 1;
    VersionInfo archive{.productURL = addressIn(answer, "productURL"),
                        .fileSize = answer["fileSize"].toLongLong()};
    if (const QUrl local = addressIn(answer, "localProductURL"); hasOneLanguage && !local.isEmpty())
        archive.productURL = local;
    if (const int64_t local = answer["localFileSize"].toLongLong(); hasOneLanguage && local > 0)
        archive.fileSize = local;
    return archive;
}

platform::Result<VersionInfo> VersionInfo::read(const QByteArray &propertyList) {
    const QVariantMap answer = platform::readPropertyList(propertyList).value_or(QVariant()).toMap();
    VersionInfo info = archiveIn(answer);
    info.productVersion = textIn(answer, "productVersion");
    info.bundleVersion = textIn(answer, "bundleVersion");
    info.productReleaseNotes = textIn(answer, "productReleaseNotes");
    info.minSystem = textIn(answer, "minOSVersion");
    info.downloadPageURL = addressIn(answer, "downloadPageURL");
    if (info.productVersion.isEmpty() || info.bundleVersion.isEmpty() || info.productURL.isEmpty() ||
        !answer.contains("productReleaseNotes") || !answer.contains("fileSize"))
        return platform::errorWithText(
            QCoreApplication::translate("QMUpdater", "The update server sent no valid answer."));
    return info;
}

bool VersionInfo::isUpdateFor(const QString &version) const {
    return compareVersions(bundleVersion, version) > 0 &&
           compareVersions(minSystem, gnu_get_libc_version()) <= 0;
}

/// Returns the number at a position of the text without leading zeros, and moves the position behind it.
static QStringView numberAt(QStringView text, qsizetype &place) {
    const qsizetype start = place;
    while (place < text.size() && text[place].isDigit())
        ++place;
    QStringView number = text.sliced(start, place - start);
    while (number.size() > 1 && number.front() == '0')
        number = number.sliced(1);
    return number;
}

int compareVersions(const QString &a, const QString &b) {
    qsizetype inA = 0, inB = 0;
    while (inA < a.size() && inB < b.size()) {
        if (a[inA].isDigit() && b[inB].isDigit()) {
            const QStringView numberA = numberAt(a, inA), numberB = numberAt(b, inB);
            if (numberA.size() != numberB.size())
                return numberA.size() < numberB.size() ? -1 : 1;
            if (const int order = numberA.compare(numberB))
                return order;
        } else if (const QChar letter = a[inA++], other = b[inB++]; letter != other) {
            return letter < other ? -1 : 1;
        }
    }
    return int((a.size() - inA) - (b.size() - inB));
}
