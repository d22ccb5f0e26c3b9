#include "app/units/UnitValues.h"

#include "app/units/OpenUnit.h"
#include "platform/base/PropertyList.h"

#include <algorithm>

using platform::UnitParameter;

UnitValues::UnitValues(const std::shared_ptr<QMAUWrapper> &unit) : _unit(new OpenUnit(unit, this)) {
    connect(_unit, &OpenUnit::opened, this, &UnitValues::showAll);
    connect(_unit, &OpenUnit::valueChanged, this, [this](int parameter) {
        DictionarySettings::setValue(_unit->parameters()[size_t(parameter)].symbol, valueOf(parameter));
    });
}

QVariant UnitValues::valueOf(int parameter) const {
    switch (_unit->parameters()[size_t(parameter)].kind) {
    case UnitParameter::Kind::File:
        return _unit->file(parameter);
    case UnitParameter::Kind::Switch:
        return _unit->value(parameter) > 0;
    default:
        return _unit->value(parameter);
    }
}

void UnitValues::showAll() {
    QVariantMap values;
    for (int i = 0; i < int(_unit->parameters().size()); i++)
        if (const UnitParameter &parameter = _unit->parameters()[size_t(i)]; !parameter.isHidden)
            values[parameter.symbol] = valueOf(i);
    setValues(values);
}

void UnitValues::setValue(const QString &symbol, const QVariant &value) {
    const auto &parameters = _unit->parameters();
    const auto found = std::ranges::find(parameters, symbol, &UnitParameter::symbol);
    if (found == parameters.end())
        return;
    const int parameter = int(found - parameters.begin());
    if (found->kind == UnitParameter::Kind::File)
        _unit->setFile(parameter, value.toString());
    else if (found->kind != UnitParameter::Kind::Output)
        _unit->setValue(parameter, value.toDouble());
    // Units round numbers to single precision. If only the rounding differs, the entered value stays.
    const QVariant now = valueOf(parameter);
    const bool isSame = platform::isNumber(value) && now.toFloat() == value.toFloat();
    DictionarySettings::setValue(symbol, isSame ? value : now);
}
