#include "platform/system/UserDefaults.h"

#include "platform/base/Errors.h"
#include "platform/base/Log.h"
#include "platform/base/PropertyList.h"
#include "platform/events/Threads.h"
#include "platform/system/Files.h"
#include "platform/system/Folders.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QFileSystemWatcher>
#include <QSet>
#include <atomic>
#include <charconv>
#include <cmath>
#include <cstdlib>
#include <fcntl.h>
#include <mutex>
#include <optional>
#include <sys/file.h>

namespace platform {

/// In seconds, so that moving a slider doesn't write to the disk all the time.
static constexpr double GatherTime = 0.2;

struct UserDefaults::Domain : std::enable_shared_from_this<Domain> {
    explicit Domain(const QString &name) : path(settingsFolder() + "/" + name + ".plist") {}

    QVariant value(const QString &key) const {
        const QVariant set = values.value(key);
        return set.isValid() ? set : defaults.value(key);
    }

    /// Calls a function that may change the values of the given keys, and returns the keys whose values have
    /// changed.
    template <class F> QStringList change(QStringList keys, const F &function) {
        keys.removeDuplicates();
        const std::lock_guard guard(lock);
        QVariantList before;
        for (const QString &key : keys)
            before.append(value(key));
        function();
        keys.removeIf([&](const QString &key) { return samePropertyList(before.takeFirst(), value(key)); });
        return keys;
    }

    /// Call this without holding a lock: handlers may use the settings.
    void notify(const QStringList &changed) const {
        for (const QString &key : changed)
            Notifications::post(key, shared_from_this());
    }

    const QString path;
    std::atomic<bool> isWaiting = false; ///< for synchronize() to be called
    std::mutex lock;                     ///< guards the following members
    QVariantMap values;                  ///< an invalid one was removed
    QSet<QString> unsaved;               ///< the keys whose values aren't in the file yet
    QVariantMap defaults;
};

/// Never destroyed, because threads may outlive main(). Settings that they change afterwards are lost.
UserDefaults &UserDefaults::standard() {
    static auto *defaults = [] {
        std::atexit([] { (void)standard().synchronize(); });
        return new UserDefaults("com.Quillmarsh.VelmoraPro3");
    }();
    return *defaults;
}

UserDefaults::UserDefaults(const QString &domain) : _domain(std::make_shared<Domain>(domain)) {
    (void)synchronize(); // a failure is logged
    inMainAsync([defaults = *this]() mutable { defaults.watchFile(); });
}

QVariant UserDefaults::value(const QString &key) const {
    const std::lock_guard lock(_domain->lock);
    return _domain->value(key);
}

QVariant UserDefaults::defaultValue(const QString &key) const {
    const std::lock_guard lock(_domain->lock);
    return _domain->defaults.value(key);
}

/// Reads a number. For a text, this is the number at its beginning.
static std::optional<double> numberIn(const QVariant &value) {
    double number = 0;
    if (value.typeId() == QMetaType::QString) {
        const QByteArray text = value.toString().trimmed().toLatin1();
        if (std::from_chars(text.cbegin(), text.cend(), number).ec != std::errc())
            return {};
    } else if (isNumber(value)) {
        number = value.toDouble();
    } else {
        return {};
    }
    return std::isfinite(number) ? std::optional(number) : std::nullopt;
}

bool UserDefaults::boolean(const QString &key, bool absent) const {
    const QVariant stored = value(key);
    const QString text =
        stored.typeId() == QMetaType::QString ? stored.toString().trimmed().toLower() : QString();
    if (text.startsWith('y') || text.startsWith('t'))
        return true;
    if (text.startsWith('n') || text.startsWith('f'))
        return false;
    return numberIn(stored).value_or(absent) != 0;
}

qint64 UserDefaults::integer(const QString &key, qint64 absent) const {
    const QVariant stored = value(key);
    if (stored.typeId() == QMetaType::LongLong)
        return stored.toLongLong();
    const std::optional<double> number = numberIn(stored);
    return number && std::abs(*number) < 0x1p63 ? qint64(*number) : absent;
}

double UserDefaults::number(const QString &key, double absent) const {
    return numberIn(value(key)).value_or(absent);
}

QString UserDefaults::string(const QString &key, const QString &absent) const {
    const QVariant stored = value(key);
    if (stored.typeId() == QMetaType::QString)
        return stored.toString();
    if (stored.typeId() == QMetaType::Bool)
        return stored.toBool() ? "1" : "0";
    return numberIn(stored) ? stored.toString() : absent;
}

/// Returns a value with the type that it will have when it is read from the file.
static Result<QVariant> asStored(const QVariant &value) {
    if (!value.isValid())
        return value;
    const auto bytes = writePropertyList(value);
    return bytes ? readPropertyList(*bytes) : bytes.error();
}

void UserDefaults::setValue(const QString &key, const QVariant &value) {
    const auto stored = asStored(value);
    if (!stored) {
        qCWarning(logger) << "The setting" << key << "can't be changed:" << stored.error().text;
        return;
    }
    _domain->notify(_domain->change({key}, [&] {
        _domain->values[key] = *stored;
        _domain->unsaved += key;
    }));
    synchronizeSoon();
}

void UserDefaults::registerDefaults(const QVariantMap &values) {
    const auto stored = asStored(values);
    if (!stored) {
        qCWarning(logger) << "Defaults of" << values.keys() << "are left out:" << stored.error().text;
        return;
    }
    _domain->notify(_domain->change(values.keys(), [&] { _domain->defaults.insert(stored->toMap()); }));
}

void UserDefaults::synchronizeSoon() {
    if (_domain->isWaiting.exchange(true))
        return;
    inMainAfter(GatherTime, [defaults = *this] {
        async([defaults]() mutable { (void)defaults.synchronize(); }); // a failure is logged
    });
}

/// Follows the changes of other programs, which replace the file.
void UserDefaults::watchFile() {
    auto *watcher = new QFileSystemWatcher({settingsFolder()}, QCoreApplication::instance());
    const auto follow = [defaults = *this, last = QDateTime()]() mutable {
        const QDateTime now = QFileInfo(defaults._domain->path).lastModified();
        if (std::exchange(last, now) != now)
            defaults.synchronizeSoon();
    };
    QObject::connect(watcher, &QFileSystemWatcher::directoryChanged, watcher, follow);
}

static Result<> writeSettings(const QString &path, const QVariantMap &values) {
    const auto content = writePropertyList(values);
    return content ? writeFile(path, *content) : content.error();
}

/// Returns the settings of a file. A damaged one is kept under another name, and the known settings are
/// written in its place.
static Result<QVariantMap> readSettings(const QString &path, const QVariantMap &known) {
    const auto content = readFile(path);
    if (!content && content.error().code == ENOENT)
        return QVariantMap();
    if (!content)
        return content.error();
    const auto values = readPropertyList(*content);
    if (values && values->typeId() == QMetaType::QVariantMap)
        return values->toMap();
    const QString kept = path + ".damaged-" + QDateTime::currentDateTime().toString("yyyyMMdd-hhmmss-zzz");
    if (rename(QFile::encodeName(path), QFile::encodeName(kept)) != 0)
        return lastSystemError();
    qCWarning(logger) << "Damaged settings were kept as" << kept;
    const Result<> written = writeSettings(path, known);
    return written ? Result<QVariantMap>(known) : written.error();
}

Result<> UserDefaults::synchronize() {
    _domain->isWaiting = false;
    (void)createPrivateFolder(settingsFolder()); // a failure shows when something has to be written
    // Others wait until the file is closed. On a disk without locks they don't, which hardly ever matters.
    OpenFile fileLock(
        open(QFile::encodeName(settingsFolder() + "/.lock"), O_RDWR | O_CREAT | O_CLOEXEC, 0600));
    flock(fileLock, LOCK_EX);

    std::unique_lock lock(_domain->lock);
    const QVariantMap known = _domain->values;
    const QSet<QString> unsaved = std::exchange(_domain->unsaved, {});
    lock.unlock();

    Result<QVariantMap> stored = readSettings(_domain->path, known);
    Result<> done = stored ? Result<>() : stored.error();
    if (stored && !unsaved.isEmpty()) {
        for (const QString &key : unsaved)
            stored->insert(key, known[key]);
        done = writeSettings(_domain->path, *stored);
    }
    if (!done) {
        qCWarning(logger) << _domain->path << done.error().text;
        lock.lock();
        _domain->unsaved += unsaved;
        return done;
    }

    const QStringList changed = _domain->change(known.keys() + stored->keys(), [&] {
        for (const QString &key : std::as_const(_domain->unsaved)) // changed meanwhile
            stored->insert(key, _domain->values[key]);
        _domain->values = *stored;
    });
    fileLock = OpenFile();
    _domain->notify(changed);
    return {};
}

Result<> UserDefaults::clear() {
    if (Result<> read = synchronize(); !read)
        return read;
    std::unique_lock lock(_domain->lock);
    const QStringList keys = _domain->values.keys();
    lock.unlock();
    for (const QString &key : keys)
        setValue(key, {});
    return synchronize();
}

} // namespace platform
