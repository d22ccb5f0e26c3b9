#include "framework/effects/QMActionController.h"

#include "platform/base/PropertyList.h"
#include "platform/system/UserDefaults.h"

#include <algorithm>
#include <cstring>

using platform::UserDefaults;

static constexpr qsizetype Depth = 5; // the number of last actions

static QVariantMap storedArgument(const QVariant &value) {
    if (!value.isValid())
        return {{"type", "null"}};
    const bool isPlain = platform::isNumber(value) || value.typeId() == QMetaType::QByteArray;
    return {{"type", isPlain ? "data" : "object"}, {"value", value}};
}

bool QMRecordedAction::doesTheSameAs(const QMRecordedAction &other) const {
    return target == other.target && selector == other.selector &&
           platform::samePropertyList(arguments, other.arguments);
}

QVariantMap QMRecordedAction::stored() const {
    QVariantList values;
    for (const QVariant &argument : arguments)
        values.append(storedArgument(argument));
    const QVariantMap invocation = {{"target", target}, {"selector", selector}, {"arguments", values}};
    return {{"name", name}, {"invocation", invocation}};
}

QMRecordedAction QMRecordedAction::fromStored(const QVariant &stored) {
    const QVariantMap entry = stored.toMap(), invocation = entry["invocation"].toMap();
    QMRecordedAction action = {entry["name"].toString(), invocation["target"].toString(),
                               invocation["selector"].toString()};
    for (const QVariant &argument : invocation["arguments"].toList())
        action.arguments.append(argument.toMap()["value"]);
    return action;
}

template <class Number> static QVariant numberIn(const QByteArray &memory) {
    Number number;
    std::memcpy(&number, memory.constData(), sizeof number);
    return QVariant::fromValue(number);
}

/// Favourites of earlier editions contain the memory of a number instead of the number itself.
static QVariant numberInMemory(const QByteArray &memory, bool isReal) {
    switch (memory.size()) {
    case sizeof(int8_t):
        return numberIn<int8_t>(memory);
    case sizeof(int16_t):
        return numberIn<int16_t>(memory);
    case sizeof(int32_t):
        return isReal ? numberIn<float>(memory) : numberIn<int32_t>(memory);
    case sizeof(int64_t):
        return isReal ? numberIn<double>(memory) : numberIn<qint64>(memory);
    default:
        return {};
    }
}

/// Returns no value if this isn't a number, or if the type can't hold it.
static std::optional<QVariant> numberAs(QMetaType type, QVariant value) {
    const bool isReal = type == QMetaType::fromType<double>() || type == QMetaType::fromType<float>();
    if (value.typeId() == QMetaType::QByteArray)
        value = numberInMemory(value.toByteArray(), isReal);
    QVariant number = value;
    if (!platform::isNumber(value) || !number.convert(type))
        return {};
    return isReal || number.toDouble() == value.toDouble() ? std::optional(number) : std::nullopt;
}

static std::optional<QVariant> argumentAs(QMetaType type, const QVariant &value) {
    if (platform::isNumber(QVariant(type)))
        return numberAs(type, value);
    return !value.isValid() || value.metaType() == type ? std::optional(value) : std::nullopt;
}

QMActionController &QMActionController::sharedInstance() {
    static QMActionController instance;
    return instance;
}

QMActionController::QMActionController() {
    UserDefaults::standard().observe(this, FavouritesKey, &QMActionController::followDefaults);
}

void QMActionController::followDefaults(const platform::Notice &) { Q_EMIT changed(); }

void QMActionController::registerKind(const Kind &kind) {
    _kinds.insert({kind.target, kind.selector}, kind);
    Q_EMIT changed();
}

const QMActionController::Kind *QMActionController::kindOf(const QMRecordedAction &action) const {
    const auto kind = _kinds.constFind({action.target, action.selector});
    return kind == _kinds.constEnd() ? nullptr : &*kind;
}

std::optional<QVariantList> QMActionController::argumentsFor(const QMRecordedAction &action) const {
    const Kind *kind = kindOf(action);
    if (!kind || kind->arguments.size() != action.arguments.size())
        return {};
    QVariantList arguments;
    for (qsizetype i = 0; i < action.arguments.size(); ++i) {
        const std::optional<QVariant> argument = argumentAs(kind->arguments[i], action.arguments[i]);
        if (!argument)
            return {};
        arguments.append(*argument);
    }
    return arguments;
}

bool QMActionController::canPerform(const QMRecordedAction &action) const {
    return isKnown(action) && (!kindOf(action)->canPerform || kindOf(action)->canPerform());
}

void QMActionController::perform(const QMRecordedAction &action) {
    if (canPerform(action))
        kindOf(action)->perform(*argumentsFor(action));
}

QString QMActionController::unusedName(const QString &name) const {
    QString unused = name;
    const auto isUsed = [&](const QMRecordedAction &action) { return action.name == unused; };
    for (int number = 1; std::ranges::any_of(_actions, isUsed); ++number)
        unused = name + " - " + QString::number(number);
    return unused;
}

void QMActionController::record(const QMRecordedAction &action) {
    _actions.removeIf([&](const QMRecordedAction &other) { return other.doesTheSameAs(action); });
    _actions.append({unusedName(action.name), action.target, action.selector, action.arguments});
    if (_actions.size() > Depth)
        _actions.removeFirst();
    _lastName = action.name;
    Q_EMIT changed();
}

void QMActionController::clear() {
    _actions.clear();
    Q_EMIT changed();
}

QList<QMRecordedAction> QMActionController::favourites() const {
    QList<QMRecordedAction> favourites;
    for (const QVariant &stored : UserDefaults::standard().value(FavouritesKey).toList())
        if (const auto action = QMRecordedAction::fromStored(stored); isKnown(action))
            favourites.append(action);
    return favourites;
}

void QMActionController::setFavourites(const QList<QMRecordedAction> &favourites) {
    QVariantList stored = UserDefaults::standard().value(FavouritesKey).toList();
    stored.removeIf([&](const QVariant &entry) { return isKnown(QMRecordedAction::fromStored(entry)); });
    for (qsizetype i = 0; i < favourites.size(); ++i)
        stored.insert(i, favourites[i].stored());
    UserDefaults::standard().setValue(FavouritesKey, stored);
}

#include "moc_QMActionController.cpp"
