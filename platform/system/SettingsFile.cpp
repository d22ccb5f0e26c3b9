#include "platform/system/SettingsFile.h"

#include "platform/base/Errors.h"
#include "platform/base/Log.h"
#include "platform/base/PropertyList.h"
#include "platform/system/Files.h"
#include "platform/system/Folders.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QFile>
#include <chrono>
#include <fcntl.h>
#include <sys/file.h>
#include <thread>

namespace platform {

namespace {

struct Texts {
    Q_DECLARE_TR_FUNCTIONS(SettingsFile)
};

/// Locks the settings against other programs while the returned file exists. If another program hangs, this
/// fails after some time.
Result<OpenFile> lockSettings() {
    if (const Result<> created = createPrivateFolder(settingsFolder()); !created)
        return created.error();
    OpenFile lock(open(QFile::encodeName(settingsFolder() + "/.lock"), O_RDWR | O_CREAT | O_CLOEXEC, 0600));
    if (lock < 0)
        return lastSystemError();
    // Any other error means that the file system doesn't support locks.
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(5);
    while (flock(lock, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK) {
        if (std::chrono::steady_clock::now() > end)
            return errorWithText(Texts::tr("Another program keeps the settings from being saved."));
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    }
    return lock;
}

constexpr int Damaged = EBADMSG;

void apply(const QVariantMap &changes, QVariantMap &values) {
    for (auto change = changes.begin(); change != changes.end(); ++change)
        if (change->isValid())
            values[change.key()] = *change;
        else
            values.remove(change.key());
}

} // namespace

SettingsFile::SettingsFile(const QString &domain) : _path(settingsFolder() + "/" + domain + ".plist") {}

Result<QVariantMap> SettingsFile::read() const {
    const auto content = readFile(_path);
    if (!content && content.error().code == ENOENT)
        return QVariantMap();
    if (!content)
        return content.error();
    const auto values = readPropertyList(*content);
    if (!values || values->typeId() != QMetaType::QVariantMap)
        return errorWithText(Texts::tr("The stored settings are damaged."), Damaged);
    return values->toMap();
}

Result<QVariantMap> SettingsFile::change(const QVariantMap &changes, const QVariantMap &known) const {
    const auto lock = lockSettings();
    if (!lock)
        return lock.error();
    auto stored = read();
    QVariantMap values = stored ? *stored : known;
    if (!stored && stored.error().code == Damaged)
        stored = keepDamaged();
    if (!stored)
        return stored;

    apply(changes, values);
    if (samePropertyList(values, *stored))
        return values;
    const auto content = writePropertyList(values);
    if (!content)
        return content.error();
    if (const Result<> written = writeFile(_path, *content); !written)
        return written.error();
    return values;
}

Result<QVariantMap> SettingsFile::remove() const {
    const auto lock = lockSettings();
    if (!lock)
        return lock.error();
    if (unlink(QFile::encodeName(_path)) != 0 && errno != ENOENT)
        return lastSystemError();
    return QVariantMap();
}

/// Returns the new content, which is empty.
Result<QVariantMap> SettingsFile::keepDamaged() const {
    const QString kept = _path + ".damaged-" + QDateTime::currentDateTime().toString("yyyyMMdd-hhmmss-zzz");
    if (rename(QFile::encodeName(_path), QFile::encodeName(kept)) != 0)
        return lastSystemError();
    qCWarning(logger) << "Damaged settings were kept as" << kept;
    return QVariantMap();
}

} // namespace platform
