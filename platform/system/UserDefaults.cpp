#include "platform/system/UserDefaults.h"

#include "platform/base/PropertyList.h"
#include "platform/system/SettingsKeeper.h"

#include <charconv>
#include <cmath>
#include <optional>

namespace platform {

UserDefaults &UserDefaults::standard() {
    static UserDefaults defaults("com.Quillmarsh.VelmoraPro3");
    return defaults;
}

UserDefaults::UserDefaults(const QString &domain) : _store(SettingsKeeper::shared().store(domain)) {}

QVariant UserDefaults::value(const QString &key) const { return _store->value(key); }

QVariant UserDefaults::defaultValue(const QString &key) const { return _store->defaultValue(key); }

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

void UserDefaults::setValue(const QString &key, const QVariant &value) { _store->setValue(key, value); }

void UserDefaults::registerDefaults(const QVariantMap &values) { _store->registerDefaults(values); }

void UserDefaults::registerLocalizedDefaults(const QVariantMap &values) {
    _store->registerLocalizedDefaults(values);
}

Result<> UserDefaults::synchronize() { return _store->synchronize(); }

Result<> UserDefaults::clear() { return _store->clear(); }

} // namespace platform
