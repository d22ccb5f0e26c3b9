#pragma once

#include <QObject>
#include <QVariant>

namespace platform {

/// Values by key, such as those of a dialog, of the user defaults or of a track. Controls and code can change
/// them, and are told of changes. Main thread only.
class Settings : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;

    /// Returns an invalid value if there is none for the key.
    virtual QVariant value(const QString &key) const = 0;
    virtual void setValue(const QString &key, const QVariant &value) = 0;

Q_SIGNALS:
    /// Emitted when a value changes. With an empty key, any value may have changed.
    void changed(const QString &key);
};

/// Settings stored in a map, as dialogs have them. A preset replaces them as a whole.
class DictionarySettings : public Settings {
public:
    using Settings::Settings;

    QVariant value(const QString &key) const override { return _values.value(key); }
    void setValue(const QString &key, const QVariant &value) override;

    const QVariantMap &values() const { return _values; }
    /// Replaces all values, and emits changed() once, with an empty key. Code that converts one value when
    /// another one changes can therefore leave the new values alone.
    void setValues(const QVariantMap &values);

private:
    QVariantMap _values;
};

} // namespace platform
