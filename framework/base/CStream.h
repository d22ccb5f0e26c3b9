#pragma once

#include "framework/base/CString.h"

#include <atomic>
#include <limits>
#include <type_traits>
#include <vector>

template <class T>
concept StreamNumber = std::is_arithmetic_v<T> && !std::is_same_v<T, bool> && sizeof(T) <= sizeof(int64_t);

/// A sequence of bytes with a marker, at which numbers, text and nested chunks are read and written.
///
/// A chunk consists of an identifier of four characters, a size, and that many bytes. Sizes in a file are
/// limited to the data that exists: a chunk ends at the latest with its list, and a list with the stream.
///
/// Nothing throws, and no step needs a check of its own: the first error is kept until LastError reads it.
/// Values that can't be read are zero.
class CStream {
public:
    enum MarkerMode { Absolute, Relative };
    enum NumberType { BigEndian, LittleEndian };

    /// The forms of text. Padding adds a zero byte if the total length would be odd. When a counted string is
    /// read, its length may be negative: that many units of UTF-16 follow.
    enum StringType {
        CountedString,   ///< a length of 16 bits; always in UTF-8
        PascalString,    ///< a length of one byte; padded
        PaddedString,    ///< ends with a zero byte; padded
        TerminatedString ///< ends with a zero byte
    };

    /// Flags for the form of chunks. With 0, sizes are 32-bit and big-endian, and a zero byte follows each
    /// chunk of odd size.
    enum ChunkType { LittleEndianSizes = 1, WideSizes = 2, NoPadding = 0x40 };

    CStream() = default;
    virtual ~CStream() = default;
    Q_DISABLE_COPY_MOVE(CStream)

    void WriteData(const void *data, int64_t length);
    /// Returns the number of bytes read, which is smaller at the end of the data.
    int64_t ReadData(void *data, int64_t length);
    /// Returns the bytes that were read: at most as many as exist, whatever size a file claims.
    QByteArray ReadBytes(int64_t length);

    void SetMarker(int64_t position, MarkerMode mode = Absolute);
    int64_t GetMarker() const { return _marker; }
    virtual int64_t GetStreamLength() const = 0;

    /// Returns the first error since the last call: an error number of the system, -1 if bytes were missing,
    /// or 0 if there was no error.
    int LastError() { return _error.exchange(0); }

    // These settings may change between any two fields. A new stream is big-endian, with counted strings and
    // UTF-8.
    void SetNumberType(NumberType type) { _numberType = type; }
    NumberType GetNumberType() const { return _numberType; }
    void SetStringType(StringType type) { _stringType = type; }
    StringType GetStringType() const { return _stringType; }
    void SetStringEncoding(platform::Encoding encoding) { _encoding = encoding; }
    void SetChunkType(int type) { _chunkType = type; }

    template <StreamNumber T> CStream &operator<<(T number) {
        writeNumber(&number, sizeof number);
        return *this;
    }
    template <StreamNumber T> CStream &operator>>(T &number) {
        readNumber(&number, sizeof number);
        return *this;
    }
    /// Text that is too long for its length field is cut at the end of a whole character.
    CStream &operator<<(const CString &text);
    CStream &operator>>(CString &text);

    /// Both treat the data from the marker on as a list of chunks: all of it, or length bytes. A new stream
    /// is itself a list.
    void OpenChunkList();
    void OpenChunkList(int64_t length);
    void RewindChunkList();
    void CloseChunkList(); ///< moves the marker to the end of the list

    /// Opens the chunk at the marker and returns its identifier, or 0 if there is none.
    quint32 OpenChunk(int64_t *size = nullptr);
    /// Both open the next chunk with that identifier, searching from the marker or from the start of the
    /// list. If there is none, they return false and leave the marker at the end of the list.
    bool OpenNextChunk(quint32 identifier, int64_t *size = nullptr);
    bool OpenFirstChunk(quint32 identifier, int64_t *size = nullptr);
    void CloseChunk(); ///< moves the marker behind the chunk

    /// Both write a chunk; chunks can be nested. If one grows too long for its size field, all bits of the
    /// size are set, which readers take as "to the end of the stream", and the error is EFBIG.
    void StartWriteChunk(quint32 identifier);
    void FinishWriteChunk();
    /// Returns the position of the first byte after the header of the chunk that is being written.
    int64_t GetChunkStart() const { return _written.back(); }

protected:
    /// Thread-safe.
    void SetError(int code);

private:
    struct Range {
        int64_t start;
        int64_t end;
    };

    /// Both get a position that is never negative, but may lie behind the end.
    virtual int64_t Read(int64_t position, void *data, int64_t length) = 0;
    virtual void Write(int64_t position, const void *data, int64_t length) = 0;

    void writeNumber(const void *number, int size);
    void readNumber(void *number, int size);
    QByteArray readUntilZero();
    int sizeWidth() const { return _chunkType & WideSizes ? 8 : 4; }
    NumberType sizeOrder() const { return _chunkType & LittleEndianSizes ? LittleEndian : BigEndian; }
    int64_t readSize();
    void writeSize(int64_t size);

    int64_t _marker = 0;
    std::atomic<int> _error = 0;
    NumberType _numberType = BigEndian;
    StringType _stringType = CountedString;
    platform::Encoding _encoding = platform::Encoding::Utf8;
    int _chunkType = 0;
    std::vector<Range> _lists{{0, std::numeric_limits<int64_t>::max()}};
    std::vector<Range> _chunks;    ///< the chunks that are being read
    std::vector<int64_t> _written; ///< starts of the chunks that are being written
};
