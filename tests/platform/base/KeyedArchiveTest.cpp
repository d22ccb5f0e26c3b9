/*
 * Reads and writes object graphs in the format of NSKeyedArchiver, with Python's plistlib as the
 * independent other side. In such an archive all objects lie in one list and refer to each other
 * by number, number 0 being nil. Reading hands each object to the decoder registered for its
 * class, which asks for the fields it wants; writing calls encode() on each Archivable. The tests
 * cover both directions, classes without a decoder, and archives whose references are wrong,
 * circular or endless.
 */
#include "platform/base/KeyedArchive.h"

#include "platform/base/PropertyList.h"
#include "platform/base/PropertyListForms.h"
#include "tests/support/Judge.h"

#include <QDateTime>
#include <gmock/gmock.h>

using namespace platform;

namespace {

// An object with a text, an integer, a float and a reference to another of its kind, so that
// shared objects and chains can be tested. Encoding and decoding have to use the same keys. The
// level of 0.1 has a bit pattern that one test looks for in the written bytes.
struct Marker : Archivable {
    Marker(const QString &name, qint64 position) : _name(name), _position(position) {}
    explicit Marker(const ArchiveDecoder &decoder) :
        _name(decoder.value("QMName").toString()),
        _position(decoder.value("QMPos").toLongLong()),
        _level(decoder.value("QMLevel").toFloat()),
        _next(archivedObject<Marker>(decoder.value("QMNext"))) {}

    // The object's own class comes first and its ancestors follow up to NSObject, the order that
    // the Python check demands.
    QStringList archivedClasses() const override { return {"QMMarker", "NSObject"}; }
    void encode(ArchiveEncoder &encoder) const override {
        encoder.setObject("QMName", _name);
        encoder.setInteger("QMPos", _position);
        encoder.setFloat("QMLevel", _level);
        // An empty pointer has to end up as a reference to object 0, and not as a missing field.
        encoder.setObject("QMNext", archivedValue(_next));
    }

    QString _name;
    qint64 _position;
    float _level = 0.1F;
    std::shared_ptr<Marker> _next;
};

struct Image {
    QByteArray tiff;
    bool operator==(const Image &) const = default;
};

/// Decodes an image, which is archived as pairs of a number and a representation. That of a bitmap is a TIFF
/// file.
QVariant decodeImage(const ArchiveDecoder &decoder) {
    // For a pair that is too short, value(1) gives an invalid variant, which is passed over like
    // any representation that is not a bitmap. The first bitmap wins; without one the result is
    // invalid.
    for (const QVariant &pair : decoder.value("NSReps").toList()) {
        const QVariant form = pair.toList().value(1);
        if (form.canConvert<Image>())
            return form;
    }
    return {};
}

QVariant decodeBitmap(const ArchiveDecoder &decoder) {
    return QVariant::fromValue(Image{decoder.value("NSTIFFRepresentation").toByteArray()});
}

// The names are those that stand in the archive. The bitmap needs its own entry, as decodeImage()
// expects to find its representations already decoded.
const ArchiveDecoders Decoders = {
    {"QMMarker", decodeObject<Marker>}, {"NSImage", decodeImage}, {"NSBitmapImageRep", decodeBitmap}};

/// Returns the archive that a Python script describes. The script adds objects with new(class, fields) and
/// value(plain), which return a reference, and assigns one of them to `root`.
QByteArray archiveMadeBy(const QByteArray &script) {
    // The given script runs between the helpers and the lines that write the archive. Python names
    // cannot contain dots, so underscores in field names become dots: NS_keys is stored as
    // NS.keys. A class is described once and shared by its objects, and NSObject is added to its
    // ancestors.
    return outputOf("python3", {"-c", R"(
import plistlib, sys
from plistlib import UID
objects, classes, nil = ['$null'], {}, UID(0)
def value(plain):
    objects.append(plain)
    return UID(len(objects) - 1)
def new(name, *bases, **fields):
    if name not in classes:
        classes[name] = value({'$classname': name, '$classes': [name, *bases, 'NSObject']})
    return value({'$class': classes[name]} | {key.replace('_', '.'): field for key, field in fields.items()})
def array(*items):
    return new('NSArray', NS_objects=list(items))
def dictionary(**items):
    return new('NSMutableDictionary', 'NSDictionary', NS_keys=[value(key) for key in items],
               NS_objects=list(items.values()))
)" + script + R"(
archive = {'$version': 100000, '$archiver': 'NSKeyedArchiver', '$top': {'root': root}, '$objects': objects}
sys.stdout.buffer.write(plistlib.dumps(archive, fmt=plistlib.FMT_BINARY)))"});
}

} // namespace

TEST(KeyedArchive, OpensWhatMacProgramsWrite) {
    // The colour inside the image has no decoder, yet reading must succeed, because decodeImage()
    // never asks for that field. The position 2**40 needs more than 32 bits, and the names come
    // both as a plain string and as a string object.
    const QByteArray archive = archiveMadeBy(R"(
last = new('QMMarker', QMName=new('NSMutableString', 'NSString', NS_string='End'), QMPos=2**40, QMLevel=0.5, QMNext=nil)
first = new('QMMarker', QMName=value('Start'), QMPos=0, QMLevel=1.0, QMNext=last)
bitmap = new('NSBitmapImageRep', 'NSImageRep', NSInternalLayoutDirection=0,
             NSTIFFRepresentation=new('NSMutableData', 'NSData', NS_data=b'MM\0*'))
image = new('NSImage', NSImageFlags=0x20c00000, NSSize=value('{16, 16}'), NSReps=array(array(value(0), bitmap)),
            NSColor=new('NSColor', NSColorSpace=3, NSWhite=b'0 0\0'))
root = dictionary(markers=array(first, last), image=image, nested=array(array(), array(value(True), value(1.0))),
                  date=new('NSDate', NS_time=86400.25), data=value(b'abc'), nothing=new('NSNull')))");
    // Values that need a check of their own are taken out of the map below, so that the rest can
    // be compared as a whole.
    QVariantMap root = readArchive(archive, Decoders).value().toMap();

    const QVariantList markers = root.take("markers").toList();
    ASSERT_EQ(markers.size(), 2);
    const auto first = archivedObject<Marker>(markers[0]), last = archivedObject<Marker>(markers[1]);
    EXPECT_EQ(first->_next, last) << "one object, referred to twice";
    EXPECT_EQ(last->_name, "End");
    EXPECT_EQ(last->_position, qint64(1) << 40);
    EXPECT_EQ(last->_level, 0.5F);
    EXPECT_EQ(last->_next, nullptr);

    // The length is given because the text contains a zero byte, at which it would otherwise end.
    EXPECT_EQ(root.take("image").value<Image>().tiff, QByteArray("MM\0*", 4));
    // NSNull is an object and becomes a null pointer in a valid variant, unlike nil, which gives
    // an invalid one.
    EXPECT_EQ(root.take("nothing"), QVariant::fromValue(nullptr));
    // NSDate counts seconds from the beginning of 2001 in UTC, so 86400.25 is a quarter of a
    // second into January 2.
    const QVariantMap rest = {{"nested", QVariantList{QVariantList{}, QVariantList{true, 1.0}}},
                              {"date", QDateTime({2001, 1, 2}, {0, 0, 0, 250}, Qt::UTC)},
                              {"data", QByteArray("abc")}};
    EXPECT_TRUE(samePropertyList(root, rest));
}

TEST(KeyedArchive, IsWrittenAsMacProgramsExpectIt) {
    const auto last = std::make_shared<Marker>("End", 2), first = std::make_shared<Marker>("Start", 1);
    first->_next = last;
    // The text "End" occurs as a key, as a value and as the name of a marker. The script below
    // demands that it is stored once.
    const QVariantMap root = {{"markers", QVariantList{archivedValue(first), archivedValue(last)}},
                              {"date", QDateTime({2001, 1, 2}, {0, 0}, Qt::UTC)},
                              {"End", "End"}};
    const QByteArray archive = writeArchive(root).value();

    // The script follows the references by itself. The next object of the first marker must be the
    // same reference as the second list item, so the shared object may not be written twice.
    outputOf("python3", {"-c", R"(
import plistlib, sys
archive = plistlib.loads(sys.stdin.buffer.read())
objects = archive['$objects']
assert (archive['$archiver'], archive['$version'], objects[0]) == ('NSKeyedArchiver', 100000, '$null')
def look(reference):
    assert type(reference) is plistlib.UID
    return objects[reference.data]
def class_of(object):
    described = look(object['$class'])
    assert described['$classes'][0] == described['$classname'] and described['$classes'][-1] == 'NSObject'
    return described['$classname']
root = look(archive['$top']['root'])
assert class_of(root) == 'NSMutableDictionary'
values = {look(key): look(value) for key, value in zip(root['NS.keys'], root['NS.objects'])}
assert class_of(values['date']) == 'NSDate' and values['date']['NS.time'] == 86400
assert class_of(values['markers']) == 'NSMutableArray'
first, last = values['markers']['NS.objects']
assert class_of(look(first)) == 'QMMarker' and look(first)['QMPos'] == 1
assert look(first)['QMNext'] == last and look(last)['QMNext'] == plistlib.UID(0)
assert objects.count('End') == 1
)"},
             archive);
    // In a binary property list 0x22 announces a real number of 4 bytes, and the rest is 0.1 as a
    // 32-bit float. As a double it would begin with 0x23.
    EXPECT_TRUE(archive.contains("\x22\x3d\xcc\xcc\xcd")) << "a float has 32 bits";

    const QVariantMap read = readArchive(archive, Decoders).value().toMap();
    EXPECT_EQ(archivedObject<Marker>(read["markers"].toList()[0])->_next->_name, "End");
}

TEST(KeyedArchive, HoldsValuesThatOtherFoldersKnow) {
    // Stands in for an image during writing, since Image itself is not Archivable and writing it
    // without help must fail.
    struct ArchivedImage : Archivable {
        explicit ArchivedImage(const Image &image) : _image(image) {}
        QStringList archivedClasses() const override { return {"NSImage", "NSObject"}; }
        void encode(ArchiveEncoder &encoder) const override { encoder.setBytes("tiff", _image.tiff); }
        Image _image;
    };
    const QVariant image = QVariant::fromValue(Image{"II*"});
    EXPECT_FALSE(writeArchive(QVariantList{image}));

    // An empty pointer means that the value needs no substitute, as with the list around the
    // image.
    const auto substitute = [](const QVariant &value) {
        return value.canConvert<Image>() ? std::make_shared<ArchivedImage>(value.value<Image>()) : nullptr;
    };
    const QByteArray archive = writeArchive(QVariantList{image}, substitute).value();
    const auto decode = [](const ArchiveDecoder &decoder) {
        return QVariant::fromValue(Image{decoder.value("tiff").toByteArray()});
    };
    EXPECT_EQ(readArchive(archive, {{"NSImage", decode}}).value().toList()[0].value<Image>().tiff, "II*");
}

TEST(KeyedArchive, GivesNothingForNil) {
    // An invalid variant stands for nil and must come back as one.
    EXPECT_FALSE(readArchive(writeArchive(QVariant()).value()).value().isValid());
}

TEST(KeyedArchive, AdmitsOnlyTheClassesThatAreAskedFor) {
    const QByteArray archive =
        writeArchive(QVariantList{archivedValue(std::make_shared<Marker>("A", 1))}).value();
    EXPECT_TRUE(readArchive(archive, Decoders));
    // The error has to name the class that has no decoder.
    EXPECT_THAT(readArchive(archive, {}).error().text.toStdString(), testing::HasSubstr("QMMarker"));
}

TEST(KeyedArchive, KeepsWhatNobodyKnowsAsItWas) {
    // The colour has an unknown class and is used in three places, one of them inside another
    // unknown object. The image has a known class, but its only representation is unknown, so its
    // decoder finds no bitmap; it must nevertheless be kept with all its fields.
    const QByteArray archive = archiveMadeBy(R"(
color = new('NSColor', NSSpace=3, NSWhite=b'0 0\0', NSName=value('sky'), NSNext=nil)
vector = new('NSImage', NSReps=array(array(value(0), new('NSPDFImageRep', NSPDF=value(b'%PDF'), NSPage=2))))
root = dictionary(title=value('Song'), color=color, image=vector, parts=array(color, value(1)),
                  url=new('NSURL', NS_base=nil, NS_relative=value('x.wav'), NS_parts=[value('a'), color])))");
    // Without the option the same archive has to be refused.
    EXPECT_FALSE(readArchive(archive, Decoders));
    const QVariant read = readArchive(archive, Decoders, UnknownObjects::AreKept).value();
    EXPECT_EQ(read.toMap()["title"], "Song");

    // Replaces each reference by what it refers to and sorts the fields, so that two archives
    // compare equal even if their objects are numbered differently. "Mutable" is dropped from the
    // class names because lists and dictionaries are written as the mutable classes. The root is
    // found as the first object with keys.
    const char *const describe = R"(
import plistlib, sys
from plistlib import UID
objects = plistlib.loads(sys.stdin.buffer.read())['$objects']
def told(value):
    if type(value) is UID:
        value = objects[value.data]
    if type(value) is list:
        return [told(item) for item in value]
    if type(value) is dict:
        name = objects[value['$class'].data]['$classes'][0].replace('Mutable', '')
        return name, {key: told(field) for key, field in sorted(value.items()) if key != '$class'}
    return value
root = told(UID(next(i for i, object in enumerate(objects) if type(object) is dict and 'NS.keys' in object)))[1]
print(sorted(zip(root['NS.keys'], root['NS.objects']))))";
    EXPECT_EQ(outputOf("python3", {"-c", describe}, writeArchive(read).value()).toStdString(),
              outputOf("python3", {"-c", describe}, archive).toStdString());
}

TEST(KeyedArchive, RefusesDamage) {
    const auto at = [](quint64 number) { return QVariant::fromValue(ObjectReference{number}); };
    // These take the numbers 0 to 3, which is why at(1), at(2) and at(3) name the classes below
    // and the objects of a case begin at 4.
    const QVariantList classes = {"$null", QVariantMap{{"$classname", "NSArray"}},
                                  QVariantMap{{"$classname", "NSDictionary"}},
                                  QVariantMap{{"$classname", "QMMarker"}}};
    const auto list = [&](const QVariantList &items) {
        return QVariantMap{{"$class", at(1)}, {"NS.objects", items}};
    };
    const auto map = [&](const QVariantList &keys, const QVariantList &values) {
        return QVariantMap{{"$class", at(2)}, {"NS.keys", keys}, {"NS.objects", values}};
    };
    const auto marker = [&](const QVariant &next) {
        return QVariantMap{{"$class", at(3)}, {"QMNext", next}};
    };
    // Makes a row of objects, each of which refers to the one after it. With a length of 60 they
    // have the numbers 4 to 63, and the text "end" is number 64. If each list names the next one
    // twice, full expansion would give 2^60 ends. A row of 20,000 would take a reader that calls
    // itself for each object just as deep.
    const auto chain = [&](int length, auto link) {
        QVariantList objects;
        for (int next = 5; next < 5 + length; ++next)
            objects.append(link(at(next)));
        return objects + QVariantList{"end"};
    };

    // Two objects that name each other, 4 and 5, form the circles. In the other cases a reference
    // leads to nothing, to nil or to a value of the wrong kind.
    const struct {
        const char *name;
        QVariantList objects; ///< the objects from number 4 on, which is the root
    } cases[] = {
        {"nothing there", {}},
        {"a class that is none", {QVariantMap{{"$class", at(0)}}}},
        {"no class", {QVariantMap{{"QMName", at(0)}}}},
        {"nil in a list", {list({at(0)})}},
        {"a list that holds itself", {list({at(5)}), list({at(4)})}},
        {"an object that holds itself", {marker(at(5)), marker(at(4))}},
        {"lists that double", chain(60, [&](const QVariant &next) { return list({next, next}); })},
        {"lists without end", chain(20'000, [&](const QVariant &next) { return list({next}); })},
        {"objects without end", chain(20'000, marker)},
        {"more keys than values", {map({at(5)}, {}), "key"}},
        {"a key that is no text", {map({at(5)}, {at(5)}), 1}},
    };
    for (const auto &it : cases) {
        // Each case is a valid property list, so writing it succeeds and the refusal has to come
        // from readArchive().
        const QVariantMap archive = {{"$objects", classes + it.objects},
                                     {"$top", QVariantMap{{"root", at(4)}}}};
        EXPECT_FALSE(readArchive(writePropertyList(archive).value(), Decoders)) << it.name;
    }
    // A property list that is a mere text has none of the entries of an archive.
    EXPECT_FALSE(readArchive(writePropertyList("no archive").value()));
}
