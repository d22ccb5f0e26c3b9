#include "platform/base/PropertyList.h"

#include "platform/base/Errors.h"
#include "platform/base/PropertyListForms.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QTimeZone>
#include <algorithm>
#include <cmath>
#include <limits>

namespace platform {

namespace {

struct ListTexts {
    Q_DECLARE_TR_FUNCTIONS(PropertyList)
};

constexpr qint64 Year2001 = 978'307'200'000; ///< in milliseconds since 1970

bool sameReal(double a, double b) { return a == b || (std::isnan(a) && std::isnan(b)); }

bool sameMap(const QVariantMap &a, const QVariantMap &b) {
    return a.keys() == b.keys() && std::equal(a.begin(), a.end(), b.begin(), samePropertyList);
}

} // namespace

ValueKind kindOf(const QVariant &value) {
    switch (value.typeId()) {
    case QMetaType::Bool:
        return ValueKind::Bool;
    case QMetaType::Char:
    case QMetaType::SChar:
    case QMetaType::UChar:
    case QMetaType::Short:
    case QMetaType::UShort:
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::Long:
    case QMetaType::ULong:
    case QMetaType::LongLong:
    case QMetaType::ULongLong:
        return ValueKind::Integer;
    case QMetaType::Float:
    case QMetaType::Double:
        return ValueKind::Real;
    case QMetaType::QString:
        return ValueKind::Text;
    case QMetaType::QByteArray:
        return ValueKind::Data;
    case QMetaType::QDateTime:
        return value.toDateTime().isValid() ? ValueKind::Date : ValueKind::None;
    case QMetaType::QVariantList:
    case QMetaType::QStringList:
        return ValueKind::List;
    case QMetaType::QVariantMap:
        return ValueKind::Map;
    }
    return value.metaType() == QMetaType::fromType<ObjectReference>() ? ValueKind::Reference
                                                                      : ValueKind::None;
}

bool isBeyondSigned(const QVariant &integer) {
    const bool isUnsigned = integer.typeId() == QMetaType::ULongLong || integer.typeId() == QMetaType::ULong;
    return isUnsigned && integer.toULongLong() > quint64(std::numeric_limits<qint64>::max());
}

double secondsSince2001(const QDateTime &date) { return (date.toMSecsSinceEpoch() - Year2001) / 1000.0; }

QVariant dateSince2001(double seconds) {
    constexpr double farthest = 1e14; // three million years
    if (!(std::abs(seconds) < farthest))
        return {};
    return QDateTime::fromMSecsSinceEpoch(Year2001 + std::llround(seconds * 1000), QTimeZone::utc());
}

Result<QVariant> readPropertyList(const QByteArray &bytes) {
    const QVariant value =
        bytes.startsWith("bplist") ? readBinaryPropertyList(bytes) : readXmlPropertyList(bytes);
    if (!value.isValid())
        return errorWithText(ListTexts::tr("The data is damaged, or is no property list."));
    return value;
}

Result<QByteArray> writePropertyList(const QVariant &value, PropertyListForm form) {
    const std::optional<QByteArray> bytes =
        form == PropertyListForm::Xml ? writeXmlPropertyList(value) : writeBinaryPropertyList(value);
    if (!bytes)
        return errorWithText(ListTexts::tr("A property list can't hold this value."));
    return *bytes;
}

bool isNumber(const QVariant &value) {
    const int type = value.typeId();
    return type != QMetaType::QString && type != QMetaType::QByteArray && value.canConvert<double>();
}

QVariant inTypeOf(const QVariant &before, const QVariant &value) {
    if (!isNumber(before) || !isNumber(value))
        return value;
    QVariant converted = value;
    converted.convert(before.metaType());
    return converted.toDouble() == value.toDouble() ? converted : value;
}

bool samePropertyList(const QVariant &a, const QVariant &b) {
    const ValueKind kind = kindOf(a);
    if (kind != kindOf(b))
        return false;
    switch (kind) {
    case ValueKind::Integer:
        return a.toLongLong() == b.toLongLong() && isBeyondSigned(a) == isBeyondSigned(b);
    case ValueKind::Real:
        return sameReal(a.toDouble(), b.toDouble());
    case ValueKind::List: {
        const QVariantList first = a.toList(), second = b.toList();
        return std::equal(first.begin(), first.end(), second.begin(), second.end(), samePropertyList);
    }
    case ValueKind::Map:
        return sameMap(a.toMap(), b.toMap());
    default:
        return a == b;
    }
}

} // namespace platform
