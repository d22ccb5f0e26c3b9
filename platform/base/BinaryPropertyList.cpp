/*
 * Reads and writes property lists in Apple's binary format. The reader starts at the trailer,
 * finds the root through the table and follows references recursively; one invalid item makes the
 * whole result invalid. It checks positions and counts against the file size before using them,
 * and limits depth and number of values. The writer works the other way round: it appends inner
 * objects before the list or map that refers to them, remembers where each begins, and adds the
 * table and trailer last. Both sides must agree on the layout of each type.
 */
#include "platform/base/PropertyListForms.h"

#include <QDateTime>
#include <QHash>
#include <QtEndian>
#include <bit>
#include <vector>

// The file consists of "bplist00", the objects, a table of their positions, and 32 bytes that describe the
// table. Numbers are big-endian. The upper half of an object's first byte is its type; lists and maps refer
// to their items by the indexes in the table.

namespace platform {

namespace {

constexpr char Magic[] = "bplist00";
constexpr int TrailerSize = 32;

/// The value of the lower half of an object's first byte if the length follows as an integer.
constexpr int LongCount = 15;

class BinaryReader {
public:
    // Keeps a reference to the bytes, which must outlive the reader.
    explicit BinaryReader(const QByteArray &bytes) : _bytes(bytes), _valuesLeft(mostValues(bytes.size())) {}

    QVariant read() {
        // The size of Magic includes its terminating zero, so a file needs at least 8 + 32 = 40
        // bytes.
        if (_bytes.size() < qsizetype(sizeof Magic - 1) + TrailerSize)
            return {};
        _end = _bytes.size() - TrailerSize;
        _placeSize = uint8_t(_bytes[_end + 6]);
        _referenceSize = uint8_t(_bytes[_end + 7]);
        const quint64 count = bigEndian(_end + 8, 8);
        const quint64 root = bigEndian(_end + 16, 8);
        const quint64 table = bigEndian(_end + 24, 8);
        // Dividing avoids the overflow that a huge count could cause in a product. In a file of
        // 100 bytes, the trailer starts at 68; with a table at 40 and positions of 4 bytes, at
        // most (68 - 40) / 4 = 7 objects are possible. This also limits the memory for the leaves.
        if (_placeSize < 1 || _placeSize > 8 || _referenceSize < 1 || _referenceSize > 8 || table > _end ||
            count > (_end - table) / _placeSize)
            return {};
        // From here on, objects may not reach into the table.
        _end = table;
        _leaves.resize(count);
        return object(root, 0);
    }

private:
    QVariant object(quint64 number, int depth) {
        // Every visit counts, also to an object that was read before: 30 nested lists that each
        // refer twice to the next would otherwise grow to a billion values. The depth ends lists
        // that contain themselves.
        if (number >= _leaves.size() || depth > DeepestPropertyList || --_valuesLeft < 0)
            return {};
        if (_leaves[number].isValid())
            return _leaves[number];
        const quint64 place = bigEndian(_end + number * _placeSize, _placeSize);
        if (place >= _end)
            return {};
        const int type = uint8_t(_bytes[place]) >> 4;
        const int detail = uint8_t(_bytes[place]) & 15;
        if (type == 0xa || type == 0xd)
            return type == 0xa ? list(place + 1, detail, depth) : map(place + 1, detail, depth);
        // Only leaves are kept for further references; lists and maps are read anew, as their
        // validity depends on the depth.
        return _leaves[number] = leaf(type, detail, place + 1);
    }

    QVariant leaf(int type, int detail, quint64 place) {
        switch (type) {
        case 0x0:
            return detail == 8 || detail == 9 ? QVariant(detail == 9) : QVariant();
        case 0x1:
            return integer(place, detail);
        case 0x2:
            return real(place, detail);
        case 0x3:
            return detail == 3 ? dateSince2001(real(place, detail).toDouble()) : QVariant();
        case 0x4:
        case 0x5:
        case 0x6:
            return characters(type, detail, place);
        case 0x8:
            // The lower half is the number of bytes minus one, and more than eight wouldn't fit
            // the number.
            if (detail < 8 && holds(place, detail + 1, 1))
                return QVariant::fromValue(ObjectReference{bigEndian(place, detail + 1)});
        }
        return {};
    }

    /// Integers of eight bytes are signed, shorter ones are unsigned. Sixteen bytes are used for values that
    /// are too large for eight.
    QVariant integer(quint64 place, int sizeExponent) {
        const int size = 1 << sizeExponent;
        if (size > 16 || !holds(place, size, 1))
            return {};
        // bigEndian() doesn't extend the sign: one byte 0xff gives 255, but eight of them give -1.
        if (size < 16)
            return qint64(bigEndian(place, size));
        const quint64 high = bigEndian(place, 8), low = bigEndian(place + 8, 8);
        // Values from 2^63 up to 2^64 - 1 fit only the unsigned type.
        if (high == 0 && qint64(low) < 0)
            return low;
        // Otherwise the upper half may only repeat the sign of the lower one; any other value
        // doesn't fit 64 bits.
        return high == 0 || (high == ~quint64(0) && qint64(low) < 0) ? QVariant(qint64(low)) : QVariant();
    }

    QVariant real(quint64 place, int sizeExponent) {
        if ((sizeExponent != 2 && sizeExponent != 3) || !holds(place, 1 << sizeExponent, 1))
            return {};
        return sizeExponent == 2 ? std::bit_cast<float>(quint32(bigEndian(place, 4)))
                                 : std::bit_cast<double>(bigEndian(place, 8));
    }

    QVariant characters(int type, int detail, quint64 place) {
        // The count of a UTF-16 text is in units of two bytes, not in bytes.
        const int size = type == 0x6 ? 2 : 1;
        const std::optional<quint64> count = takeCount(detail, place, size);
        if (!count)
            return {};
        // Only valid after takeCount(), which may have moved the position past a separate length.
        const char *start = _bytes.constData() + place;
        if (type == 0x4)
            return QByteArray(start, *count);
        if (type == 0x5)
            return QString::fromLatin1(start, *count);
        QString text(*count, Qt::Uninitialized);
        qFromBigEndian<char16_t>(start, *count, text.data());
        return text;
    }

    QVariant list(quint64 place, int detail, int depth) {
        const std::optional<quint64> count = takeCount(detail, place, _referenceSize);
        if (!count)
            return {};
        QVariantList list;
        for (quint64 i = 0; i < *count; ++i) {
            list.append(referredTo(place, i, depth));
            if (!list.last().isValid())
                return {};
        }
        return list;
    }

    QVariant map(quint64 place, int detail, int depth) {
        // An item of a map is a pair of references, hence the double size.
        const std::optional<quint64> count = takeCount(detail, place, 2 * _referenceSize);
        if (!count)
            return {};
        QVariantMap map;
        for (quint64 i = 0; i < *count; ++i) {
            const QVariant key = referredTo(place, i, depth);
            // All keys come before all values: with three pairs, the first key is reference 0 and
            // its value is reference 3.
            const QVariant value = referredTo(place, *count + i, depth);
            if (kindOf(key) != ValueKind::Text || !value.isValid())
                return {};
            // If a key occurs twice, the last value wins.
            map.insert(key.toString(), value);
        }
        return map;
    }

    QVariant referredTo(quint64 references, quint64 index, int depth) {
        return object(bigEndian(references + index * _referenceSize, _referenceSize), depth + 1);
    }

    /// Returns the number of items of that size in an object, which must all lie inside the file, and moves
    /// the position to the first one.
    std::optional<quint64> takeCount(int detail, quint64 &place, int size) {
        quint64 count = detail;
        if (detail == LongCount) {
            // The length must be an integer object, whose type 0x1 the XOR removes; any other type
            // leaves a number above 3. For the bytes 0x11 0x01 0x00, the exponent is 1, the count
            // 256, and the position moves by 3.
            const int sizeExponent = place < _end ? uint8_t(_bytes[place]) ^ 0x10 : 0xff;
            if (sizeExponent > 3 || !holds(place + 1, 1 << sizeExponent, 1))
                return std::nullopt;
            count = bigEndian(place + 1, 1 << sizeExponent);
            place += 1 + (1 << sizeExponent);
        }
        return holds(place, count, size) ? std::optional(count) : std::nullopt;
    }

    bool holds(quint64 place, quint64 count, int size) const {
        // The first comparison keeps the subtraction from wrapping, and the division avoids an
        // overflow. With 10 bytes left, two items of 4 bytes fit, but not three.
        return place <= _end && count <= (_end - place) / size;
    }

    // Doesn't check the range, so callers must have done so. The size may be at most 8.
    quint64 bigEndian(quint64 place, int size) const {
        quint64 number = 0;
        for (int i = 0; i < size; ++i)
            number = number << 8 | uint8_t(_bytes[place + i]);
        return number;
    }

    const QByteArray &_bytes;
    quint64 _end = 0; ///< the end of the objects, where their table begins
    int _placeSize = 0;
    int _referenceSize = 0;
    // How many more calls of object() are allowed for the whole file.
    qsizetype _valuesLeft;
    std::vector<QVariant> _leaves; ///< values without inner objects that were read already, by index
};

// Good for one call of write(), since the bytes, positions and texts pile up in its members.
class BinaryWriter {
public:
    std::optional<QByteArray> write(const QVariant &value) {
        const quint64 root = add(value, 0);
        if (_failed)
            return std::nullopt;
        const quint64 table = _bytes.size();
        // Every object starts before the table, so the position of the table decides whether four
        // bytes are enough for all.
        const int placeSize = table <= 0xffffffff ? 4 : 8;
        for (const quint64 place : _places)
            append(place, placeSize);
        // Six unused bytes, two sizes and three numbers of eight bytes make up the 32 bytes of the
        // trailer.
        _bytes.append(6, '\0').append(char(placeSize)).append(char(ReferenceSize));
        append(_places.size(), 8);
        append(root, 8);
        append(table, 8);
        return _bytes;
    }

private:
    /// A fixed size, so that nothing has to be counted first.
    static constexpr int ReferenceSize = 4;

    // Returns the index of the object in the table. After a failure it returns 0, which does no
    // harm because write() then discards everything. The depth has the same limit as in the
    // reader.
    quint64 add(const QVariant &value, int depth) {
        _failed |= depth > DeepestPropertyList;
        if (_failed)
            return 0;
        switch (kindOf(value)) {
        case ValueKind::None:
            _failed = true;
            return 0;
        case ValueKind::Text:
            return addText(value.toString());
        case ValueKind::List:
            return addList(value.toList(), depth);
        case ValueKind::Map:
            return addMap(value.toMap(), depth);
        default:
            return addLeaf(value);
        }
    }

    quint64 addLeaf(const QVariant &value) {
        const quint64 number = startObject();
        switch (kindOf(value)) {
        case ValueKind::Bool:
            append(value.toBool() ? 0x09 : 0x08, 1);
            break;
        case ValueKind::Integer:
            appendInteger(value);
            break;
        case ValueKind::Real:
            appendReal(value);
            break;
        case ValueKind::Date:
            append(0x33, 1);
            append(std::bit_cast<quint64>(secondsSince2001(value.toDateTime())), 8);
            break;
        case ValueKind::Data:
            appendCount(0x40, value.toByteArray().size());
            _bytes.append(value.toByteArray());
            break;
        default:
            // add() has handled texts, lists, maps and values without a kind, so what remains is
            // taken as a reference.
            appendReference(value.value<ObjectReference>().number);
        }
        return number;
    }

    /// Adds each text only once, because many maps have the same keys.
    quint64 addText(const QString &text) {
        const auto known = _texts.constFind(text);
        if (known != _texts.constEnd())
            return *known;
        const quint64 number = startObject();
        _texts.insert(text, number);
        // One character outside ASCII makes the whole text UTF-16, with two bytes per unit.
        const bool isAscii =
            std::all_of(text.begin(), text.end(), [](QChar c) { return c.unicode() < 0x80; });
        appendCount(isAscii ? 0x50 : 0x60, text.size());
        for (const QChar c : text)
            append(c.unicode(), isAscii ? 1 : 2);
        return number;
    }

    quint64 addList(const QVariantList &list, int depth) {
        std::vector<quint64> references;
        // The items must be complete before the list starts, or their bytes would end up inside
        // it. For a list of "a" and "b", the texts become objects 0 and 1, and the list becomes
        // object 2.
        for (const QVariant &value : list)
            references.push_back(add(value, depth + 1));
        return addReferences(0xa0, list.size(), references);
    }

    quint64 addMap(const QVariantMap &map, int depth) {
        std::vector<quint64> references, values;
        for (const auto &[key, value] : map.asKeyValueRange()) {
            // An entry without a value is left out together with its key, so the count below comes
            // from the values and not from the map.
            if (!value.isValid())
                continue;
            references.push_back(addText(key));
            values.push_back(add(value, depth + 1));
        }
        // Puts the values behind all keys, as the reader expects them.
        references.insert(references.end(), values.begin(), values.end());
        return addReferences(0xd0, values.size(), references);
    }

    quint64 addReferences(int type, quint64 count, const std::vector<quint64> &references) {
        const quint64 number = startObject();
        appendCount(type, count);
        for (const quint64 reference : references)
            append(reference, ReferenceSize);
        return number;
    }

    // Must be called directly before the first byte of an object is appended, because it records
    // the current end as its position.
    quint64 startObject() {
        _places.push_back(_bytes.size());
        return _places.size() - 1;
    }

    void appendCount(int type, quint64 count) {
        // A count of 14 still fits: a list then starts with 0xae. From 15 on, the lower half is 15
        // and the count follows: 300 gives 0xaf 0x11 0x01 0x2c.
        append(type | int(qMin<quint64>(count, LongCount)), 1);
        if (count >= LongCount)
            appendInteger(count);
    }

    // A negative number arrives here as a huge unsigned one and so gets eight bytes, the size that
    // is read as signed.
    static int sizeExponent(quint64 number) {
        return number <= 0xff ? 0 : number <= 0xffff ? 1 : number <= 0xffffffff ? 2 : 3;
    }

    void appendInteger(const QVariant &value) {
        const quint64 number = value.toLongLong();
        // Eight bytes would be read as negative, so eight zero bytes go first. The number itself
        // has its highest bit set and fills the other eight.
        if (isBeyondSigned(value)) {
            append(0x14, 1);
            append(0, 8);
        } else {
            append(0x10 | sizeExponent(number), 1);
        }
        append(number, 1 << sizeExponent(number));
    }

    void appendReference(quint64 number) {
        const int size = 1 << sizeExponent(number);
        // Stores the size minus one: 300 becomes 0x81 0x01 0x2c.
        append(0x80 | (size - 1), 1);
        append(number, size);
    }

    void appendReal(const QVariant &value) {
        const bool isFloat = value.typeId() == QMetaType::Float;
        append(isFloat ? 0x22 : 0x23, 1);
        if (isFloat)
            append(std::bit_cast<quint32>(value.toFloat()), 4);
        else
            append(std::bit_cast<quint64>(value.toDouble()), 8);
    }

    void append(quint64 number, int size) {
        // Shifts the lowest bytes to the top, so that they come first in big-endian order: 300 in
        // two bytes gives 0x01 0x2c. The size must be from 1 to 8, and higher bytes are dropped.
        const quint64 bytes = qToBigEndian(number << 8 * (8 - size));
        _bytes.append(reinterpret_cast<const char *>(&bytes), size);
    }

    // Starts with the signature, so that the size of the array is always a position in the file.
    QByteArray _bytes = Magic;
    // The position of each object by index, which becomes the table.
    std::vector<quint64> _places;
    QHash<QString, quint64> _texts;
    bool _failed = false;
};

} // namespace

QVariant readBinaryPropertyList(const QByteArray &bytes) { return BinaryReader(bytes).read(); }

std::optional<QByteArray> writeBinaryPropertyList(const QVariant &value) {
    return BinaryWriter().write(value);
}

} // namespace platform
