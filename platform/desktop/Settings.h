#pragma once

#include <QObject>
#include <QVariant>

namespace platform {

/// Values by key that controls and code change and hear of: a dialog's, the user defaults, a track's. The
/// main thread's.
class Settings : public QObject {
    Q_OBJECT
public:
    using QObject::QObject;

    /// Not valid when there is none.
    virtual QVariant value(const QString &key) const = 0;
    virtual void setValue(const QString &key, const QVariant &value) = 0;

Q_SIGNALS:
    /// An empty key: any of them.
    void changed(const QString &key);
};

/// Settings that are a dictionary, as dialogs have. A preset replaces them as a whole.
class DictionarySettings : public Settings {
public:
    using Settings::Settings;

    QVariant value(const QString &key) const override { return _values.value(key); }
    void setValue(const QString &key, const QVariant &value) override;

    const QVariantMap &values() const { return _values; }
    /// One signal with an empty key, so that code which converts one value when another changes leaves them
    /// alone.
    void setValues(const QVariantMap &values);

private:
    QVariantMap _values;
};

} // namespace platform
