#pragma once

#include "framework/base/CString.h"

#include <atomic>
#include <limits>
#include <type_traits>
#include <vector>

template <class T>
concept StreamNumber = std::is_arithmetic_v<T> && !std::is_same_v<T, bool> && sizeof(T) <= sizeof(int64_t);

/// Bytes with a marker where the next ones are read or written, as numbers, text and nested chunks.
///
/// A chunk is an identifier of four characters and a size, then that many bytes. The sizes that a file states
/// are not believed beyond what is there: a chunk ends with the list that it is in, and a list with the
/// stream.
///
/// Nothing throws, and nothing has to be asked after each step: the first error is kept until LastError reads
/// it. What can't be read is zero.
class CStream {
public:
    enum MarkerMode { Absolute, Relative };
    enum NumberType { BigEndian, LittleEndian };

    /// Padding is a zero byte where the whole would be of odd length. When read, a counted string may also
    /// have a negative length: so many units of UTF-16 follow.
    enum StringType {
        CountedString,   ///< 16 bits of length, and always UTF-8
        PascalString,    ///< a byte of length, padded
        PaddedString,    ///< a zero byte at the end, padded
        TerminatedString ///< a zero byte at the end
    };

    /// To be added up. 0: sizes have 32 bits, big-endian, and a zero byte follows each chunk of odd size.
    enum ChunkType { LittleEndianSizes = 1, WideSizes = 2, NoPadding = 0x40 };

    CStream() = default;
    virtual ~CStream() = default;
    Q_DISABLE_COPY_MOVE(CStream)

    void WriteData(const void *data, int64_t length);
    /// Answers how many bytes there were, like all that reads.
    int64_t ReadData(void *data, int64_t length);
    /// The same in memory of its own: no more than there are bytes, whatever a file claims.
    QByteArray ReadBytes(int64_t length);

    void SetMarker(int64_t position, MarkerMode mode = Absolute);
    int64_t GetMarker() const { return _marker; }
    virtual int64_t GetStreamLength() const = 0;

    /// An error number of the system, or -1 where bytes were missing. 0: all went well since the last call.
    int LastError() { return _error.exchange(0); }

    // These may change between any two fields. A new stream is big-endian, with counted strings and UTF-8.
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
    /// Text that is too long for its length field is cut behind a whole character.
    CStream &operator<<(const CString &text);
    CStream &operator>>(CString &text);

    /// Makes what follows the marker a list of chunks: all of it, or so many bytes. A new stream is one as a
    /// whole.
    void OpenChunkList();
    void OpenChunkList(int64_t length);
    void RewindChunkList();
    void CloseChunkList(); ///< and goes to its end

    /// Opens the chunk at the marker and answers its identifier. 0: there is none.
    quint32 OpenChunk(int64_t *size = nullptr);
    /// Opens the next chunk with that identifier, from the marker on or from the start of the list. No: there
    /// is none, and the marker is at the end of the list.
    bool OpenNextChunk(quint32 identifier, int64_t *size = nullptr);
    bool OpenFirstChunk(quint32 identifier, int64_t *size = nullptr);
    void CloseChunk(); ///< and goes behind it

    /// Chunks nest. One that has grown too long for its size field keeps all ones there, which readers take
    /// as "to the end of the stream", and the error is EFBIG.
    void StartWriteChunk(quint32 identifier);
    void FinishWriteChunk();
    /// Where the contents of the chunk begin that is being written.
    int64_t GetChunkStart() const { return _written.back(); }

protected:
    /// For any thread.
    void SetError(int code);

private:
    struct Range {
        int64_t start;
        int64_t end;
    };

    /// The position may lie behind the end, but is never negative.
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
    std::vector<Range> _chunks;    ///< that are being read
    std::vector<int64_t> _written; ///< starts of those that are being written
};
