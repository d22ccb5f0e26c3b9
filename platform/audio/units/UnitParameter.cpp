/*
 * Converts a parameter to a map of plain values and back, so that it can be sent to another
 * process as CBOR; both functions must use the same keys and the same order inside the lists.
 */
#include "platform/audio/units/UnitParameter.h"

namespace platform {

QVariantMap UnitParameter::toMap() const {
    // Each choice becomes a list of its value and its name.
    QVariantList names;
    for (const Choice &choice : choices)
        names.append(QVariant(QVariantList{choice.value, choice.name}));
    // The kind travels as its number, so both programs must agree on the order of the enumerators.
    return {{"kind", int(kind)},
            {"symbol", symbol},
            {"name", name},
            {"group", group},
            {"unit", unit},
            {"range", QVariantList{lowest, highest, standard}},
            {"logarithmic", isLogarithmic},
            {"whole", isWhole},
            {"steps", steps},
            {"choices", names},
            {"help", help},
            {"hidden", isHidden}};
}

UnitParameter UnitParameter::fromMap(const QVariantMap &map) {
    // Expects a map from toMap(): the range must have three numbers, in the order lowest, highest,
    // standard.
    const QVariantList range = map["range"].toList();
    UnitParameter parameter = {.kind = Kind(map["kind"].toLongLong()),
                               .symbol = map["symbol"].toString(),
                               .name = map["name"].toString(),
                               .group = map["group"].toString(),
                               .unit = map["unit"].toString(),
                               .lowest = range[0].toDouble(),
                               .highest = range[1].toDouble(),
                               .standard = range[2].toDouble(),
                               .isLogarithmic = map["logarithmic"].toBool(),
                               .isWhole = map["whole"].toBool(),
                               .steps = int(map["steps"].toLongLong()),
                               .choices = {},
                               .help = map["help"].toString(),
                               .isHidden = map["hidden"].toBool()};
    // Each entry must be a pair, with the value before the name.
    for (const QVariant &choice : map["choices"].toList())
        parameter.choices.push_back({choice.toList()[0].toDouble(), choice.toList()[1].toString()});
    return parameter;
}

} // namespace platform
