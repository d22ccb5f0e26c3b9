#pragma once

#include <QByteArray>
#include <QVariant>
#include <optional>

/// The two forms of PropertyList.h, for its own sources and the keyed archives.
namespace platform {

/// Lists may hold lists this deep. Whoever walks through them by recursion relies on it.
constexpr int DeepestPropertyList = 512;

/// Lists that are stored once and referred to often could stand for more values than any memory holds. This
/// many are read from a file of that size.
constexpr qsizetype mostValues(qsizetype fileSize) { return qMax<qsizetype>(fileSize, 100'000); }

enum class ValueKind { None, Bool, Integer, Real, Text, Data, Date, List, Map, Reference };
ValueKind kindOf(const QVariant &value);

bool isBeyondSigned(const QVariant &integer); ///< too large for a qint64

/// Files count dates in seconds from the beginning of 2001, UTC. Not valid: that is too far away.
double secondsSince2001(const QDateTime &date);
QVariant dateSince2001(double seconds);

/// What stands for another object in a keyed archive: its number. Only the binary form holds it.
struct ObjectReference {
    quint64 number = 0;
    bool operator==(const ObjectReference &) const = default;
};

/// Not valid: the bytes are damaged.
QVariant readBinaryPropertyList(const QByteArray &bytes);
QVariant readXmlPropertyList(const QByteArray &bytes);

/// None: the form can't hold the value.
std::optional<QByteArray> writeBinaryPropertyList(const QVariant &value);
std::optional<QByteArray> writeXmlPropertyList(const QVariant &value);

} // namespace platform
