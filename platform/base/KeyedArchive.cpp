#include "platform/base/KeyedArchive.h"

#include "platform/base/Errors.h"
#include "platform/base/PropertyList.h"
#include "platform/base/PropertyListForms.h"

#include <QCoreApplication>
#include <QDateTime>
#include <unordered_map>

// An archive is a property list. "$objects" contains all objects, which refer to each other by their indexes,
// and "$top" refers to the root object. Index 0 is nil. Texts, data and numbers are stored directly; all
// other objects are maps with their fields, and "$class" has the index of the map that names their class.

namespace platform {

namespace {

struct ArchiveTexts {
    Q_DECLARE_TR_FUNCTIONS(KeyedArchive)
};

} // namespace

class ArchiveWriter {
public:
    explicit ArchiveWriter(const ArchiveSubstitute &substitute) : _substitute(substitute) {}

    Result<QByteArray> write(const QVariant &root) {
        const QVariantMap top = {{"root", root.isValid() ? add(root) : reference(0)}};
        if (_failed)
            return errorWithText(ArchiveTexts::tr("An archive can't hold a value of this kind."));
        return writePropertyList(QVariantMap{
            {"$archiver", "NSKeyedArchiver"}, {"$version", 100'000}, {"$top", top}, {"$objects", _objects}});
    }

    static QVariant reference(qsizetype number) {
        return QVariant::fromValue(ObjectReference{quint64(number)});
    }

    QVariant add(const QVariant &value) {
        switch (kindOf(value)) {
        case ValueKind::Bool:
        case ValueKind::Integer:
        case ValueKind::Real:
        case ValueKind::Data:
            return addPlain(value);
        case ValueKind::Text:
            return addText(value.toString());
        case ValueKind::Date:
            return addFields({"NSDate", "NSObject"}, [&](ArchiveEncoder &encoder) {
                encoder.setDouble("NS.time", secondsSince2001(value.toDateTime()));
            });
        case ValueKind::List:
            return addFields({"NSMutableArray", "NSArray", "NSObject"}, [&](ArchiveEncoder &encoder) {
                encoder.setObjects("NS.objects", value.toList());
            });
        case ValueKind::Map:
            return addMap(value.toMap());
        case ValueKind::Reference:
        case ValueKind::None:
            break;
        }
        return addOther(value);
    }

private:
    QVariant addPlain(const QVariant &value) {
        _objects.append(value);
        return reference(_objects.size() - 1);
    }

    QVariant addText(const QString &text) {
        QVariant &known = _texts[text];
        if (!known.isValid())
            known = addPlain(text);
        return known;
    }

    QVariant addMap(QVariantMap map) {
        erase_if(map, [](const auto &entry) { return !entry.value().isValid(); });
        return addFields({"NSMutableDictionary", "NSDictionary", "NSObject"}, [&](ArchiveEncoder &encoder) {
            encoder.setObjects("NS.keys", QVariant(map.keys()).toList());
            encoder.setObjects("NS.objects", map.values());
        });
    }

    QVariant addOther(const QVariant &value) {
        if (value.typeId() == QMetaType::Nullptr)
            return addFields({"NSNull", "NSObject"}, [](ArchiveEncoder &) {});
        std::shared_ptr<Archivable> object = archivedObject<Archivable>(value);
        if (!object && _substitute)
            object = _substitute(value);
        if (object)
            return addObject(object);
        _failed = true;
        return {};
    }

    QVariant addObject(const std::shared_ptr<Archivable> &object) {
        const auto [known, isNew] = _archived.try_emplace(object, reference(_objects.size()));
        if (!isNew)
            return known->second;
        return addFields(object->archivedClasses(),
                         [&](ArchiveEncoder &encoder) { object->encode(encoder); });
    }

    template <class F> QVariant addFields(const QStringList &classes, F encode) {
        const QVariant place = addPlain({}); // reserved first, because inner objects may refer to it
        ArchiveEncoder encoder(*this);
        encode(encoder);
        encoder._fields["$class"] = addClass(classes);
        _objects[place.value<ObjectReference>().number] = encoder._fields;
        return place;
    }

    QVariant addClass(const QStringList &classes) {
        QVariant &known = _classes[classes.first()];
        if (!known.isValid())
            known = addPlain(QVariantMap{{"$classname", classes.first()}, {"$classes", classes}});
        return known;
    }

    const ArchiveSubstitute &_substitute;
    QVariantList _objects = {"$null"};
    QHash<QString, QVariant> _texts;
    QHash<QString, QVariant> _classes;
    std::unordered_map<std::shared_ptr<Archivable>, QVariant> _archived;
    bool _failed = false;
};

void ArchiveEncoder::setObject(const QString &key, const QVariant &value) {
    _fields[key] = value.isValid() ? _writer.add(value) : ArchiveWriter::reference(0);
}

void ArchiveEncoder::setObjects(const QString &key, const QVariantList &values) {
    QVariantList references;
    for (const QVariant &value : values)
        references.append(_writer.add(value));
    _fields[key] = references;
}

/// An object whose class is unknown.
class KeptObject : public Archivable {
public:
    struct Field {
        QString key;
        ValueKind kind; ///< the stored form: a reference, a list of references, or a value
        QVariant value;
    };
    KeptObject(const QStringList &classes, const std::vector<Field> &fields) :
        _classes(classes), _fields(fields) {}

    QStringList archivedClasses() const override { return _classes; }
    void encode(ArchiveEncoder &encoder) const override {
        for (const Field &field : _fields) {
            if (field.kind == ValueKind::Reference)
                encoder.setObject(field.key, field.value);
            else if (field.kind == ValueKind::List)
                encoder.setObjects(field.key, field.value.toList());
            else
                encoder._fields[field.key] = field.value;
        }
    }

private:
    const QStringList _classes;
    const std::vector<Field> _fields;
};

class ArchiveReader {
public:
    ArchiveReader(const QVariantMap &archive, const ArchiveDecoders &decoders, UnknownObjects unknown,
                  qsizetype size) :
        _objects(archive["$objects"].toList()),
        _decoders(decoders),
        _unknown(unknown),
        _valuesLeft(mostValues(size)) {}

    Result<QVariant> read(const QVariant &root) {
        const QVariant value = kindOf(root) == ValueKind::Reference ? resolved(root) : damaged();
        if (!_problem.isEmpty())
            return errorWithText(_problem);
        return value;
    }

    /// Returns the value of a field, which is stored as a value, a reference or a list of references.
    QVariant resolved(const QVariant &field) {
        switch (kindOf(field)) {
        case ValueKind::Reference:
            return object(field.value<ObjectReference>().number);
        case ValueKind::List:
            return objects(field.toList());
        case ValueKind::Map:
            return damaged();
        default:
            return field;
        }
    }

private:
    QVariant damaged() { return fail(ArchiveTexts::tr("The archive is damaged.")); }

    /// Keeps only the first problem, because nothing is read after it.
    QVariant fail(const QString &problem) {
        if (_problem.isEmpty())
            _problem = problem;
        return {};
    }

    QVariant objects(const QVariantList &references) {
        QVariantList objects;
        for (const QVariant &reference : references) {
            objects.append(resolved(reference));
            if (!objects.last().isValid())
                return damaged();
        }
        return objects;
    }

    QVariant object(quint64 number) {
        if (number == 0 || !_problem.isEmpty())
            return {};
        if (number >= quint64(_objects.size()) || _depth > DeepestPropertyList || --_valuesLeft < 0)
            return damaged();
        const QVariant &stored = _objects[number];
        switch (kindOf(stored)) {
        case ValueKind::Map:
            break;
        case ValueKind::List:
        case ValueKind::Reference:
            return damaged();
        default:
            return stored;
        }
        ++_depth;
        const QVariant value = decoded(number, stored.toMap());
        --_depth;
        return value;
    }

    QVariant decoded(quint64 number, const QVariantMap &fields) {
        const QString name = classOf(fields)["$classname"].toString();
        const ArchiveDecoder decoder(*this, fields);
        if (name == "NSArray" || name == "NSMutableArray")
            return decoder.value("NS.objects").toList();
        if (name == "NSDictionary" || name == "NSMutableDictionary")
            return map(decoder.value("NS.keys").toList(), decoder.value("NS.objects").toList());
        if (name == "NSString" || name == "NSMutableString")
            return decoder.value("NS.string").toString();
        if (name == "NSData" || name == "NSMutableData")
            return decoder.value("NS.data").toByteArray();
        if (name == "NSDate")
            return dateSince2001(decoder.value("NS.time").toDouble());
        if (name == "NSNull")
            return QVariant::fromValue(nullptr);
        const bool isKnown = _decoders.contains(name);
        if (!isKnown && (_unknown == UnknownObjects::AreAnError || name.isEmpty()))
            return fail(ArchiveTexts::tr("The archive contains an unexpected object (%1).").arg(name));
        return shared(number, [&] {
            const QVariant object = isKnown ? _decoders[name](decoder) : QVariant();
            return object.isValid() || _unknown == UnknownObjects::AreAnError ? object : kept(name, fields);
        });
    }

    QVariantMap classOf(const QVariantMap &fields) const {
        return _objects.value(fields["$class"].value<ObjectReference>().number).toMap();
    }

    QVariant kept(const QString &name, const QVariantMap &fields) {
        QStringList classes = classOf(fields)["$classes"].toStringList();
        classes.removeAll(name);
        classes.prepend(name);
        std::vector<KeptObject::Field> all;
        for (auto field = fields.begin(); field != fields.end(); ++field)
            if (field.key() != "$class")
                all.push_back({field.key(), kindOf(*field), resolved(*field)});
        return archivedValue(std::make_shared<KeptObject>(classes, all));
    }

    QVariant map(const QVariantList &keys, const QVariantList &values) {
        if (keys.size() != values.size())
            return damaged();
        QVariantMap map;
        for (qsizetype i = 0; i < keys.size(); ++i) {
            if (kindOf(keys[i]) != ValueKind::Text)
                return damaged();
            map.insert(keys[i].toString(), values[i]);
        }
        return map;
    }

    /// Creates an object once for all references to it. During its creation, it can't be referred to.
    template <class F> QVariant shared(quint64 number, F make) {
        if (!_made.contains(number)) {
            _made.insert(number, {});
            _made[number] = make();
        }
        const QVariant object = _made.value(number);
        return object.isValid() ? object : damaged();
    }

    const QVariantList _objects;
    const ArchiveDecoders &_decoders;
    const UnknownObjects _unknown;
    QHash<quint64, QVariant> _made;
    qsizetype _valuesLeft;
    int _depth = 0;
    QString _problem;
};

QVariant ArchiveDecoder::value(const QString &key) const { return _reader.resolved(_fields.value(key)); }

Result<QByteArray> writeArchive(const QVariant &root, const ArchiveSubstitute &substitute) {
    return ArchiveWriter(substitute).write(root);
}

Result<QVariant> readArchive(const QByteArray &bytes, const ArchiveDecoders &decoders,
                             UnknownObjects unknown) {
    const Result<QVariant> archive = readPropertyList(bytes);
    if (!archive)
        return archive;
    const QVariantMap fields = archive->toMap();
    return ArchiveReader(fields, decoders, unknown, bytes.size()).read(fields["$top"].toMap()["root"]);
}

} // namespace platform
