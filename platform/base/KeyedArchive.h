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

/// An object that archives hold. Within a QVariant it is what archivedValue makes of it.
class Archivable {
public:
    virtual ~Archivable() = default;

    /// The stored name of its class, then of those that it is derived from: {"QMMarker", "NSObject"}.
    virtual QStringList archivedClasses() const = 0;
    virtual void encode(ArchiveEncoder &encoder) const = 0;
};

inline QVariant archivedValue(std::shared_ptr<Archivable> object) {
    return object ? QVariant::fromValue(std::move(object)) : QVariant();
}

/// Null when the value is something else.
template <class T> std::shared_ptr<T> archivedObject(const QVariant &value) {
    return std::dynamic_pointer_cast<T>(value.value<std::shared_ptr<Archivable>>());
}

/// Takes what an object keeps. A reader finds numbers by any of its numeric types.
class ArchiveEncoder {
public:
    void setBool(const QString &key, bool value) { _fields[key] = value; }
    void setInteger(const QString &key, qint64 value) { _fields[key] = value; }
    void setFloat(const QString &key, float value) { _fields[key] = value; }
    void setDouble(const QString &key, double value) { _fields[key] = value; }
    void setBytes(const QString &key, const QByteArray &value) { _fields[key] = value; } ///< for raw memory

    /// Texts, data, lists, maps, objects: what others may refer to, too. A value that is not valid is nil.
    void setObject(const QString &key, const QVariant &value);

    /// References to the items without a list around them, as classes do that are lists themselves.
    void setObjects(const QString &key, const QVariantList &values);

private:
    friend class ArchiveWriter;
    friend class KeptObject;
    explicit ArchiveEncoder(ArchiveWriter &writer) : _writer(writer) {}

    ArchiveWriter &_writer;
    QVariantMap _fields;
};

/// Gives back what an object kept, whichever way it was set. Not valid: there is none, or it is nil.
class ArchiveDecoder {
public:
    QVariant value(const QString &key) const;

private:
    friend class ArchiveReader;
    ArchiveDecoder(ArchiveReader &reader, const QVariantMap &fields) : _reader(reader), _fields(fields) {}

    ArchiveReader &_reader;
    const QVariantMap &_fields;
};

/// Makes objects of the classes that a caller expects, by their stored names. One that can't be made is not
/// valid, and counts as an object of an unknown class.
using ArchiveDecoders = QHash<QString, std::function<QVariant(const ArchiveDecoder &)>>;

/// For classes with such a constructor: {{"QMMarker", decodeObject<QMMarker>}, …}
template <class T> QVariant decodeObject(const ArchiveDecoder &decoder) {
    return archivedValue(std::make_shared<T>(decoder));
}

/// Finds an object that stands for a value of another type, such as an image. Null: there is none.
using ArchiveSubstitute = std::function<std::shared_ptr<Archivable>(const QVariant &)>;

Result<QByteArray> writeArchive(const QVariant &root, const ArchiveSubstitute &substitute = {});

/// What becomes of objects of classes without a decoder. Those that are kept are written again as they were,
/// and can't be used for anything else.
enum class UnknownObjects { AreAnError, AreKept };

/// Where one object is referred to from several places, all get the same; one that holds itself is refused.
Result<QVariant> readArchive(const QByteArray &bytes, const ArchiveDecoders &decoders = {},
                             UnknownObjects unknown = UnknownObjects::AreAnError);

} // namespace platform
