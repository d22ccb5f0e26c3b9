#pragma once

#include "platform/desktop/Settings.h"

class OpenUnit;
class QMAUWrapper;

/// The parameters of an open unit under its names for them, for the controls of a plain view and for scripts.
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
