#pragma once

#include <QByteArray>
#include <QVariant>
#include <optional>

/// The two file forms of PropertyList.h, for its own sources and the keyed archives.
namespace platform {

/// The deepest nesting of lists that is accepted. Recursive functions rely on it.
constexpr int DeepestPropertyList = 512;

/// Returns how many values are read at most from a file of that size. Lists that are stored once and referred
/// to often could otherwise expand to more values than memory holds.
constexpr qsizetype mostValues(qsizetype fileSize) { return qMax<qsizetype>(fileSize, 100'000); }

enum class ValueKind { None, Bool, Integer, Real, Text, Data, Date, List, Map, Reference };
ValueKind kindOf(const QVariant &value);

bool isBeyondSigned(const QVariant &integer); ///< too large for a qint64

/// Returns seconds since the beginning of 2001, UTC, which is how files store dates. The reverse function
/// returns an invalid value if the date is too far away.
double secondsSince2001(const QDateTime &date);
QVariant dateSince2001(double seconds);

/// A reference to another object of a keyed archive, by its number. Only the binary form supports it.
struct ObjectReference {
    quint64 number = 0;
    bool operator==(const ObjectReference &) const = default;
};

/// Both return an invalid value if the bytes are damaged.
QVariant readBinaryPropertyList(const QByteArray &bytes);
QVariant readXmlPropertyList(const QByteArray &bytes);

/// Both return no value if the form can't hold the value.
std::optional<QByteArray> writeBinaryPropertyList(const QVariant &value);
std::optional<QByteArray> writeXmlPropertyList(const QVariant &value);

} // namespace platform
