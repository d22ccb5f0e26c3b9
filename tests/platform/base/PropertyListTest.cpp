#include "platform/base/PropertyList.h"

#include "tests/support/CommaLocale.h"
#include "tests/support/Judge.h"

#include <QDateTime>
#include <QUrl>
#include <limits>

using namespace platform;

namespace {

constexpr PropertyListForm Forms[] = {PropertyListForm::Binary, PropertyListForm::Xml};

/// Values of each type, among them those that are easily mistaken for another.
const QVariantMap Everything = {
    {"yes", true},
    {"no", false},
    {"one", qint64(1)},
    {"negative", qint64(-5'000'000'000)},
    {"smallest", std::numeric_limits<qint64>::min()},
    {"largest", std::numeric_limits<quint64>::max()},
    {"whole real", 1.0},
    {"real", 0.1},
    {"silence", -std::numeric_limits<double>::infinity()},
    {"text", u"Ä → 𝄞 <&>\"'\t\n"_qs},
    {"folder/a.b: <ä 𝄞>", ""},
    {"", "no key"},
    {"data", QByteArray("\0\xff", 2)},
    {"no data", QByteArray()},
    {"date", QDateTime({1999, 12, 31}, {23, 59, 59}, Qt::UTC)},
    {"far date", QDateTime({4001, 1, 1}, {0, 0}, Qt::UTC)},
    {"list", QVariantList{qint64(1), "1", QVariantList{}, QVariantMap{}}},
    {"long list", QVariantList(300, QString(300, 'x'))},
};

/// Compares its input with the same values, and then writes them itself.
const QByteArray PythonScript = R"(
import datetime, math, plistlib, sys
everything = {
    'yes': True, 'no': False, 'one': 1, 'negative': -5000000000, 'smallest': -2**63, 'largest': 2**64 - 1,
    'whole real': 1.0, 'real': 0.1, 'silence': -math.inf, 'text': 'Ä → 𝄞 <&>"\'\t\n',
    'folder/a.b: <ä 𝄞>': '', '': 'no key', 'data': b'\0\xff', 'no data': b'',
    'date': datetime.datetime(1999, 12, 31, 23, 59, 59), 'far date': datetime.datetime(4001, 1, 1),
    'list': [1, '1', [], {}], 'long list': ['x' * 300] * 300}
read = plistlib.loads(sys.stdin.buffer.read())
assert read == everything, read
assert all(type(read[key]) == type(everything[key]) for key in read), read
sys.stdout.buffer.write(plistlib.dumps(everything, fmt=getattr(plistlib, sys.argv[1]))))";

QVariant readBack(const QVariant &value, PropertyListForm form) {
    const Result<QByteArray> bytes = writePropertyList(value, form);
    EXPECT_TRUE(bytes);
    const Result<QVariant> read = readPropertyList(bytes.value_or(QByteArray()));
    EXPECT_TRUE(read);
    return read.value_or(QVariant());
}

/// Returns a binary list of the given objects, the first of which is the root. References take one byte.
QByteArray binaryList(const QList<QByteArray> &objects) {
    QByteArray bytes = "bplist00", places;
    for (const QByteArray &object : objects) {
        places.append(char(bytes.size() >> 8)).append(char(bytes.size()));
        bytes.append(object);
    }
    const int table = int(bytes.size());
    bytes += places + QByteArray("\0\0\0\0\0\0\2\1", 8) + QByteArray(7, '\0') + char(objects.size());
    return bytes + QByteArray(8 + 6, '\0') + char(table >> 8) + char(table);
}

} // namespace

TEST(PropertyList, KeepsEveryValueAndItsType) {
    for (const PropertyListForm form : Forms)
        EXPECT_TRUE(samePropertyList(readBack(Everything, form), Everything)) << int(form);
    EXPECT_EQ(readBack("two\r\nlines", PropertyListForm::Xml), "two\r\nlines");
}

TEST(PropertyList, IsReadAndWrittenByOtherPrograms) {
    for (const PropertyListForm form : Forms) {
        const QString theirForm = form == PropertyListForm::Xml ? "FMT_XML" : "FMT_BINARY";
        const QByteArray ours = writePropertyList(Everything, form).value();
        const QByteArray theirs = outputOf("python3", {"-c", PythonScript, theirForm}, ours);
        EXPECT_TRUE(samePropertyList(readPropertyList(theirs).value(), Everything)) << int(form);
    }
}

TEST(PropertyList, IsConvertedByOtherPrograms) {
    QVariantMap values = Everything;
    values.remove("largest"); // the other program doesn't support these values
    values.remove("far date");
    for (const PropertyListForm form : Forms) {
        const QByteArray converted =
            outputOf("plistutil", {"-i", "-"}, writePropertyList(values, form).value());
        EXPECT_TRUE(samePropertyList(readPropertyList(converted).value(), values)) << int(form);
    }
}

TEST(PropertyList, KeepsThePointInNumbersWhateverTheDesktopSpeaks) {
    const CommaLocale german;
    for (const PropertyListForm form : Forms)
        EXPECT_TRUE(samePropertyList(readBack(Everything, form), Everything)) << int(form);
    EXPECT_TRUE(writePropertyList(0.1, PropertyListForm::Xml)->contains("<real>0.1</real>"));
}

TEST(PropertyList, IsComparedByTypeAndValue) {
    const struct {
        QVariant a, b;
        bool same;
    } cases[] = {
        {1, "1", false},
        {1, true, false},
        {1, 1.0, false},
        {"", QByteArray(), false},
        {qint64(-1), std::numeric_limits<quint64>::max(), false},
        {QVariantMap{{"a", 1}}, QVariantMap{{"b", 1}}, false},
        {QVariantMap{{"a", QVariantList{1}}}, QVariantMap{{"a", QVariantList{"1"}}}, false},
        {QVariantList{1, 2}, QVariantList{1}, false},
        {1, qint64(1), true},
        {0.5F, 0.5, true},
        {QStringList{"a"}, QVariantList{"a"}, true},
        {qQNaN(), qQNaN(), true},
    };
    for (const auto &it : cases)
        EXPECT_EQ(samePropertyList(it.a, it.b), it.same) << it.a.typeName() << " " << it.b.typeName();
}

TEST(PropertyList, KeepsTheFractionOfADateInItsBinaryForm) {
    for (const qint64 milliseconds : {978'307'199'750, 1'700'000'000'123}) {
        const QVariant date = QDateTime::fromMSecsSinceEpoch(milliseconds);
        EXPECT_EQ(readBack(date, PropertyListForm::Binary), date);
        EXPECT_EQ(readBack(date, PropertyListForm::Xml).toDateTime().toSecsSinceEpoch(), milliseconds / 1000);
    }
}

TEST(PropertyList, LeavesOutEntriesWithoutAValueAndRefusesWhatItCantHold) {
    for (const PropertyListForm form : Forms) {
        EXPECT_EQ(readBack(QVariantMap{{"a", "b"}, {"none", QVariant()}}, form),
                  QVariant(QVariantMap{{"a", "b"}}));
        EXPECT_FALSE(writePropertyList(QVariantList{QVariant()}, form));
        EXPECT_FALSE(writePropertyList(QVariantMap{{"link", QUrl()}}, form));
        EXPECT_FALSE(writePropertyList(QDateTime(), form));
    }
    EXPECT_FALSE(writePropertyList("vertical\vtab", PropertyListForm::Xml));
    const QString unusual = QString(QChar(0)) + "\v";
    EXPECT_EQ(readBack(unusual, PropertyListForm::Binary), unusual);
}

TEST(PropertyList, NestsSomeHundredLevels) {
    QVariant deep = "bottom";
    for (int i = 0; i < 500; ++i)
        deep = QVariantList{deep};
    for (const PropertyListForm form : Forms)
        EXPECT_TRUE(samePropertyList(readBack(deep, form), deep));
    for (int i = 0; i < 100; ++i)
        deep = QVariantList{deep};
    for (const PropertyListForm form : Forms)
        EXPECT_FALSE(writePropertyList(deep, form));
    EXPECT_FALSE(readPropertyList("<plist>" + QByteArray("<array>").repeated(1'000'000)));
}

TEST(PropertyList, SharesValuesButRefusesToGrowWithoutEnd) {
    EXPECT_EQ(readPropertyList(binaryList({"\xa2\1\1", "\x51x"})).value(), QVariant(QVariantList{"x", "x"}));
    EXPECT_FALSE(readPropertyList(binaryList({QByteArray("\xa1\0", 2)})));

    QList<QByteArray> doubling;
    for (char next = 1; next < 60; ++next)
        doubling.append(QByteArray("\xa2") + next + next);
    EXPECT_FALSE(readPropertyList(binaryList(doubling + QList<QByteArray>{"\x51x"})));
}

TEST(PropertyList, BearsDamageAnywhere) {
    const QVariantMap small = {
        {"a", QVariantList{1, 2.5, "ä"}}, {"data", QByteArray(20, 'x')}, {"b", QDateTime({2020, 1, 1}, {})}};
    for (const PropertyListForm form : Forms) {
        const QByteArray whole = writePropertyList(small, form).value();
        for (qsizetype i = 0; i < whole.size(); ++i) {
            (void)readPropertyList(whole.left(i)).has_value();
            for (int bit = 0; bit < 8; ++bit) {
                QByteArray damaged = whole;
                damaged[i] = char(damaged[i] ^ 1 << bit);
                (void)readPropertyList(damaged).has_value();
            }
        }
        EXPECT_FALSE(readPropertyList(whole.left(whole.size() / 2)));
    }
    EXPECT_FALSE(readPropertyList(""));
    EXPECT_FALSE(readPropertyList("<html/>"));
}
