/*
 * Passes all data through WriteData and ReadData, which call the subclass at the marker and then
 * advance it. Numbers are reversed if the stream's order differs from the machine's. For reading,
 * a stack of lists limits where chunks are sought, and a stack of open chunks tells CloseChunk
 * where to go. For writing, another stack remembers where each size has to be filled in. So each
 * successful OpenChunk needs its CloseChunk, and each StartWriteChunk its FinishWriteChunk, in
 * nested order.
 */
#include "framework/base/CStream.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <limits>
#include <utility>

using platform::Encoding;

namespace {

constexpr int64_t ToTheEnd = -1; ///< a value for the size of a chunk
constexpr int64_t Farthest = std::numeric_limits<int64_t>::max();
constexpr CStream::NumberType OwnOrder =
    Q_BYTE_ORDER == Q_BIG_ENDIAN ? CStream::BigEndian : CStream::LittleEndian;

} // namespace

void CStream::WriteData(const void *data, int64_t length) {
    if (length <= 0)
        return;
    // Subtracts instead of adding, because the sum of marker and length could overflow.
    if (length > Farthest - _marker)
        return SetError(EFBIG);
    Write(_marker, data, length);
    _marker += length;
}

int64_t CStream::ReadData(void *data, int64_t length) {
    if (length <= 0)
        return 0;
    const int64_t there = Read(_marker, data, length);
    _marker += there;
    if (there < length) {
        std::memset(static_cast<char *>(data) + there, 0, size_t(length - there));
        SetError(-1);
    }
    return there;
}

QByteArray CStream::ReadBytes(int64_t length) {
    const int64_t there = std::clamp<int64_t>(GetStreamLength() - _marker, 0, std::max<int64_t>(length, 0));
    if (there < length)
        SetError(-1);
    QByteArray bytes(there, Qt::Uninitialized);
    ReadData(bytes.data(), there);
    return bytes;
}

void CStream::SetMarker(int64_t position, MarkerMode mode) {
    // The marker is never negative, so only a step forward can overflow; it then ends at the
    // farthest position.
    if (mode == Relative && qAddOverflow(_marker, position, &position))
        position = Farthest;
    _marker = std::max<int64_t>(position, 0);
}

void CStream::SetError(int code) {
    int none = 0;
    // Stores the code only while the present one is 0, so a later error can't replace the first.
    _error.compare_exchange_strong(none, code);
}

void CStream::writeNumber(const void *number, int size) {
    char bytes[sizeof(int64_t)];
    std::memcpy(bytes, number, size_t(size));
    if (_numberType != OwnOrder)
        std::reverse(bytes, bytes + size);
    WriteData(bytes, size);
}

void CStream::readNumber(void *number, int size) {
    char bytes[sizeof(int64_t)];
    // A number that is only partly there counts as missing: with 2 of 4 bytes left, the result is
    // 0 and not a mixture.
    if (ReadData(bytes, size) < size)
        std::memset(bytes, 0, sizeof bytes);
    if (_numberType != OwnOrder)
        std::reverse(bytes, bytes + size);
    std::memcpy(number, bytes, size_t(size));
}

CStream &CStream::operator<<(const CString &text) {
    QByteArray bytes;
    switch (_stringType) {
    case CountedString:
        // The limit is 32767, the highest positive length, because a negative one would announce
        // UTF-16.
        bytes = text.c_str(Encoding::Utf8, std::numeric_limits<qint16>::max());
        *this << qint16(bytes.size());
        break;
    case PascalString:
        bytes = text.c_str(_encoding, std::numeric_limits<quint8>::max());
        bytes.prepend(char(bytes.size()));
        break;
    case PaddedString:
    case TerminatedString:
        bytes = text.c_str(_encoding);
        bytes.truncate(qstrlen(bytes)); // a zero byte in the text would end it
        bytes.append('\0');
        break;
    }
    // The length byte or final zero counts here: "abc" makes 4 bytes and needs no padding, but
    // "ab" makes 3 and gets a zero.
    if ((_stringType == PascalString || _stringType == PaddedString) && bytes.size() % 2)
        bytes.append('\0');
    WriteData(bytes.constData(), bytes.size());
    return *this;
}

CStream &CStream::operator>>(CString &text) {
    QByteArray bytes;
    switch (_stringType) {
    case CountedString: {
        qint16 length;
        *this >> length;
        const Encoding utf16 =
            _numberType == BigEndian ? Encoding::Utf16BigEndian : Encoding::Utf16LittleEndian;
        // A length of -3 stands for 6 bytes of UTF-16, in the byte order that the stream uses for
        // numbers.
        text = length < 0 ? CString(ReadBytes(-2 * length), utf16) : CString(ReadBytes(length));
        return *this;
    }
    case PascalString: {
        quint8 length;
        *this >> length;
        bytes = ReadBytes(length);
        break;
    }
    case PaddedString:
    case TerminatedString:
        bytes = readUntilZero();
        break;
    }
    // Here the length byte or final zero isn't part of bytes, so an even count means an odd total,
    // followed by padding.
    if (_stringType != TerminatedString && bytes.size() % 2 == 0)
        SetMarker(1, Relative);
    text = CString(bytes, _encoding);
    return *this;
}

/// Reads up to a zero byte or the end of the chunk, because not every program writes the zero.
QByteArray CStream::readUntilZero() {
    const int64_t end = _chunks.empty() ? GetStreamLength() : _chunks.back().end;
    QByteArray bytes;
    for (char next; _marker < end && ReadData(&next, 1) && next;)
        bytes.append(next);
    return bytes;
}

void CStream::OpenChunkList() { _lists.push_back({_marker, Farthest}); }

void CStream::OpenChunkList(int64_t length) {
    _lists.push_back({_marker, _marker + std::clamp<int64_t>(length, 0, Farthest - _marker)});
}

void CStream::RewindChunkList() { SetMarker(_lists.back().start); }

void CStream::CloseChunkList() {
    SetMarker(std::min(_lists.back().end, GetStreamLength()));
    // The first list has to stay, because OpenChunk and RewindChunkList use the last element
    // without a check.
    if (_lists.size() > 1)
        _lists.pop_back();
}

quint32 CStream::OpenChunk(int64_t *size) {
    const int64_t end = std::min(_lists.back().end, GetStreamLength());
    if (end - _marker < 4 + sizeWidth())
        return 0;

    quint32 identifier;
    // Identifiers are big-endian whatever the settings, to match the numbers from fourChars. The
    // size has its own order, and afterwards the caller's order returns.
    const NumberType order = std::exchange(_numberType, BigEndian);
    *this >> identifier;
    _numberType = sizeOrder();
    const int64_t stated = readSize();
    _numberType = order;
    // Only a wide size can be below -1, since readSize returns 32-bit ones as positive numbers or
    // as ToTheEnd.
    if (!identifier || stated < ToTheEnd)
        return 0;

    const int64_t left = end - _marker;
    // If 40 bytes are left, a stated size of 100 gives a chunk of 40, and so does ToTheEnd.
    const int64_t length = stated == ToTheEnd ? left : std::min(left, stated);
    _chunks.push_back({_marker, _marker + length});
    if (size)
        *size = length;
    return identifier;
}

bool CStream::OpenNextChunk(quint32 identifier, int64_t *size) {
    while (const quint32 found = OpenChunk(size)) {
        if (found == identifier)
            return true;
        CloseChunk();
    }
    return false;
}

bool CStream::OpenFirstChunk(quint32 identifier, int64_t *size) {
    RewindChunkList();
    return OpenNextChunk(identifier, size);
}

void CStream::CloseChunk() {
    if (_chunks.empty())
        return;
    const auto [start, end] = _chunks.back();
    _chunks.pop_back();
    SetMarker(end);
    if ((end - start) % 2 && !(_chunkType & NoPadding))
        SetMarker(1, Relative);
}

void CStream::StartWriteChunk(quint32 identifier) {
    const NumberType order = std::exchange(_numberType, BigEndian);
    *this << identifier;
    // The real size isn't known yet. Until FinishWriteChunk replaces this one, readers take the
    // chunk as reaching to the end. As all its bits are set, its byte order doesn't matter.
    writeSize(ToTheEnd);
    _numberType = order;
    _written.push_back(_marker);
}

void CStream::FinishWriteChunk() {
    const int64_t start = _written.back();
    const int64_t length = _marker - start;
    _written.pop_back();
    // The length was taken before this byte, so a chunk of 5 bytes occupies 6 but states 5.
    if (length % 2 && !(_chunkType & NoPadding))
        *this << char(0);
    // The highest 32-bit number is refused too, because it means ToTheEnd. The size from
    // StartWriteChunk then remains.
    if (sizeWidth() == 4 && length >= std::numeric_limits<quint32>::max())
        return SetError(EFBIG);

    const int64_t end = _marker;
    const NumberType order = std::exchange(_numberType, sizeOrder());
    // The size field ends where the data starts: with data from position 8 and a width of 4, it is
    // at 4.
    SetMarker(start - sizeWidth());
    writeSize(length);
    SetMarker(end);
    _numberType = order;
}

int64_t CStream::readSize() {
    if (_chunkType & WideSizes) {
        int64_t size;
        *this >> size;
        return size;
    }
    quint32 size;
    *this >> size;
    // Widens the 32-bit form to -1, so that OpenChunk has one value to compare for both widths.
    return size == quint32(ToTheEnd) ? ToTheEnd : size;
}

void CStream::writeSize(int64_t size) {
    if (_chunkType & WideSizes)
        *this << size;
    else
        *this << quint32(size);
}
