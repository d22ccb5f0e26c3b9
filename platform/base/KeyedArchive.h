#pragma once

#include "platform/base/Result.h"

#include <QByteArray>
#include <QHash>
#include <QStringList>
#include <QVariant>
#include <functional>
#include <memory>

/// Keyed archives: the files in which macOS programs keep objects. They hold the values of a property list,
/// null (a QVariant of nullptr) and objects of classes, each under the keys that its class chose.
namespace platform {

class ArchiveDecoder;
class ArchiveEncoder;
class ArchiveReader;
class ArchiveWriter;
class KeptObject;

/// An object that archives can hold. To put one into a QVariant, use archivedValue.
class Archivable {
public:
    virtual ~Archivable() = default;

    /// Returns the stored name of its class, followed by those of its base classes: {"QMMarker", "NSObject"}.
    virtual QStringList archivedClasses() const = 0;
    virtual void encode(ArchiveEncoder &encoder) const = 0;
};

inline QVariant archivedValue(std::shared_ptr<Archivable> object) {
    return object ? QVariant::fromValue(std::move(object)) : QVariant();
}

/// Returns null if the value isn't an object of that class.
template <class T> std::shared_ptr<T> archivedObject(const QVariant &value) {
    return std::dynamic_pointer_cast<T>(value.value<std::shared_ptr<Archivable>>());
}

/// Collects the fields of an object. A reader finds numbers under any of the numeric types.
class ArchiveEncoder {
public:
    void setBool(const QString &key, bool value) { _fields[key] = value; }
    void setInteger(const QString &key, qint64 value) { _fields[key] = value; }
    void setFloat(const QString &key, float value) { _fields[key] = value; }
    void setDouble(const QString &key, double value) { _fields[key] = value; }
    void setBytes(const QString &key, const QByteArray &value) { _fields[key] = value; } ///< for raw memory

    /// Stores texts, data, lists, maps and objects, to which several places may refer. An invalid value is
    /// stored as nil.
    void setObject(const QString &key, const QVariant &value);

    /// Stores references to the items without a list around them, as list classes do for themselves.
    void setObjects(const QString &key, const QVariantList &values);

private:
    friend class ArchiveWriter;
    friend class KeptObject;
    explicit ArchiveEncoder(ArchiveWriter &writer) : _writer(writer) {}

    ArchiveWriter &_writer;
    QVariantMap _fields;
};

/// Gives access to the fields of a stored object, whichever function stored them. Returns an invalid value if
/// the field is missing or nil.
class ArchiveDecoder {
public:
    QVariant value(const QString &key) const;

private:
    friend class ArchiveReader;
    ArchiveDecoder(ArchiveReader &reader, const QVariantMap &fields) : _reader(reader), _fields(fields) {}

    ArchiveReader &_reader;
    const QVariantMap &_fields;
};

/// Functions that create objects of the classes a caller expects, by their stored names. A function that
/// fails returns an invalid value, and the object then counts as one of an unknown class.
using ArchiveDecoders = QHash<QString, std::function<QVariant(const ArchiveDecoder &)>>;

/// Decodes a class that has a constructor for it: {{"QMMarker", decodeObject<QMMarker>}, …}
template <class T> QVariant decodeObject(const ArchiveDecoder &decoder) {
    return archivedValue(std::make_shared<T>(decoder));
}

/// Returns an object to store instead of a value of another type, such as an image, or null if the type isn't
/// supported.
using ArchiveSubstitute = std::function<std::shared_ptr<Archivable>(const QVariant &)>;

Result<QByteArray> writeArchive(const QVariant &root, const ArchiveSubstitute &substitute = {});

/// The treatment of objects whose class has no decoder. Objects that are kept can be written again unchanged,
/// and serve no other purpose.
enum class UnknownObjects { AreAnError, AreKept };

/// Reads an archive. If several places refer to one object, they all get the same one. An object that
/// contains itself is an error.
Result<QVariant> readArchive(const QByteArray &bytes, const ArchiveDecoders &decoders = {},
                             UnknownObjects unknown = UnknownObjects::AreAnError);

} // namespace platform
