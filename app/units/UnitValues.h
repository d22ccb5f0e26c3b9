#pragma once

#include "platform/desktop/Settings.h"

class OpenUnit;
class QMAUWrapper;

/// The parameters of an open unit as settings, whose keys are the unit's own symbols. They are used by the
/// controls of a plain view and by scripts.
class UnitValues : public platform::DictionarySettings {
public:
    explicit UnitValues(const std::shared_ptr<QMAUWrapper> &unit);

    OpenUnit &unit() const { return *_unit; }
    void setValue(const QString &symbol, const QVariant &value) override;

private:
    QVariant valueOf(int parameter) const;
    void showAll();

    OpenUnit *const _unit;
};
