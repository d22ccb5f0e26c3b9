#pragma once

#include "platform/base/Result.h"

#include <QByteArray>
#include <QVariant>

namespace platform {

/// Property lists: trees of values that settings are kept in and other programs read. A value is a bool, an
/// integer (qint64; quint64 only beyond its range), a double, QString, QByteArray, QDateTime, QVariantList or
/// QVariantMap. Writing takes the other number types and QStringList, too.
enum class PropertyListForm {
    Binary,
    Xml, ///< dates lose their fraction of a second; characters that XML lacks are refused
};

/// Reads either form, from anywhere: what is damaged, nested too deeply or refers to itself gives an error.
Result<QVariant> readPropertyList(const QByteArray &bytes);

/// Entries of a map without a value are left out.
Result<QByteArray> writePropertyList(const QVariant &value, PropertyListForm form = PropertyListForm::Binary);

/// Any of the types for numbers, and bool.
bool isNumber(const QVariant &value);

/// A new number with the type of the one before, where that can hold it: files and presets tell 1 from 1.0
/// and from true.
QVariant inTypeOf(const QVariant &before, const QVariant &value);

/// By type and value: 1 is neither "1" nor true nor 1.0, whatever QVariant says.
bool samePropertyList(const QVariant &a, const QVariant &b);

} // namespace platform
