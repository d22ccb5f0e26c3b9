#pragma once

#include "platform/desktop/Settings.h"

/// The settings of an effect with a level. "level" is the factor, and "floatValue" the same level for the
/// user: in decibels if "unit" is 0, otherwise in percent. Only "level" and "unit" are stored.
class QMLevelSettings : public platform::DictionarySettings {
public:
    QVariant value(const QString &key) const override;
    void setValue(const QString &key, const QVariant &value) override;

    /// Returns the level as text, for the names of actions.
    static QString text(const QVariantMap &settings);
};
