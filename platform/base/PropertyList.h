#pragma once

#include "platform/base/Result.h"

#include <QByteArray>
#include <QVariant>

namespace platform {

/// Property lists: trees of values, in which settings are stored and which other programs can read. A value
/// is a bool, an integer (qint64; quint64 only beyond its range), a double, QString, QByteArray, QDateTime,
/// QVariantList or QVariantMap. Writing accepts the other numeric types and QStringList, too.
enum class PropertyListForm {
    Binary,
    Xml, ///< dates lose their fraction of a second; characters that XML doesn't allow are an error
};

/// Reads either form, also from untrusted sources: fails if the list is damaged, nested too deeply or refers
/// to itself.
Result<QVariant> readPropertyList(const QByteArray &bytes);

/// Writes a property list. Map entries with an invalid value are left out.
Result<QByteArray> writePropertyList(const QVariant &value, PropertyListForm form = PropertyListForm::Binary);

/// Returns true for any numeric type, and for bool.
bool isNumber(const QVariant &value);

/// Converts a new number to the type of the one before, where that type can hold it: files and presets tell 1
/// from 1.0 and from true.
QVariant inTypeOf(const QVariant &before, const QVariant &value);

/// Compares by type and value: 1 is neither "1" nor true nor 1.0, whatever QVariant says.
bool samePropertyList(const QVariant &a, const QVariant &b);

} // namespace platform
