#pragma once

#include "platform/desktop/Settings.h"

/// Settings of an effect that has a level. "level" is the factor; "floatValue" is the same level as people
/// read it, in decibels where "unit" is 0 and else in percent. Only the first two are stored.
class QMLevelSettings : public platform::DictionarySettings {
public:
    QVariant value(const QString &key) const override;
    void setValue(const QString &key, const QVariant &value) override;

    /// The level as it reads in the names of actions.
    static QString text(const QVariantMap &settings);
};
