#pragma once

#include "platform/desktop/Settings.h"
#include "platform/system/UserDefaults.h"

#include <QSet>

namespace platform {

/// The user defaults as settings, for controls that change them at once. Controls also follow changes from
/// elsewhere.
class DefaultsSettings : public Settings {
public:
    explicit DefaultsSettings(QObject *parent = nullptr,
                              const UserDefaults &defaults = UserDefaults::standard());

    QVariant value(const QString &key) const override;
    void setValue(const QString &key, const QVariant &value) override;

private:
    void follow(const Notice &notice) { Q_EMIT changed(notice.name); }

    UserDefaults _defaults;
    mutable QSet<QString> _followed; ///< the keys that have been read
};

} // namespace platform
