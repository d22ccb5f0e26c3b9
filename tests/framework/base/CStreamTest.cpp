#include "framework/base/CIOHandle.h"
#include "platform/base/FourChars.h"

#include <gtest/gtest.h>
#include <limits>

using platform::Encoding;
using platform::fourChars;

namespace {

QByteArray hex(const char *digits) { return QByteArray::fromHex(digits); }

void writeChunk(CStream &stream, quint32 identifier, const QByteArray &contents) {
    stream.StartWriteChunk(identifier);
    stream.WriteData(contents.constData(), contents.size());
    stream.FinishWriteChunk();
}

class EveryChunkType : public testing::TestWithParam<int> {};

} // namespace

TEST(CStream, WritesNumbersInTheOrderInForce) {
    CIOHandle stream;
    stream << qint16(-2) << 1.5f;
    stream.SetNumberType(CStream::LittleEndian);
    stream << quint32(0x01020304) << -0.5 << qint64(5) << 'c';
    EXPECT_EQ(stream.GetDatas().toHex(), "fffe3fc0000004030201000000000000e0bf050000000000000063");

    qint64 whole;
    double real;
    stream.SetMarker(10);
    stream >> real >> whole;
    EXPECT_EQ(real, -0.5);
    EXPECT_EQ(whole, 5);
}

TEST(CStream, KeepsTheFormOfEachStringType) {
    const struct {
        CStream::StringType type;
        Encoding encoding;
        QString text;
        QByteArray bytes;
    } cases[] = {
        {CStream::CountedString, Encoding::MacRoman, u"Ä1"_qs, hex("0003 c38431")},
        {CStream::CountedString, Encoding::Utf8, u""_qs, hex("0000")},
        {CStream::PascalString, Encoding::MacRoman, u"Ä"_qs, hex("01 80")},
        {CStream::PascalString, Encoding::Utf8, u"Ä"_qs, hex("02 c384 00")},
        {CStream::PascalString, Encoding::Utf8, u""_qs, hex("00 00")},
        {CStream::PaddedString, Encoding::MacRoman, u"Ä"_qs, hex("80 00")},
        {CStream::PaddedString, Encoding::Utf8, u"ab"_qs, hex("6162 00 00")},
        {CStream::PaddedString, Encoding::Utf8, u""_qs, hex("00 00")},
        {CStream::TerminatedString, Encoding::Utf8, u"ab"_qs, hex("6162 00")},
        {CStream::TerminatedString, Encoding::Utf8, u""_qs, hex("00")},
    };
    for (const auto &it : cases) {
        SCOPED_TRACE(it.bytes.toHex().constData());
        CIOHandle stream;
        stream.SetStringType(it.type);
        stream.SetStringEncoding(it.encoding);
        stream << it.text;
        EXPECT_EQ(stream.GetDatas().toHex(), it.bytes.toHex());

        CString text = "old";
        stream.SetMarker(0);
        stream >> text;
        EXPECT_EQ(text, it.text);
        EXPECT_EQ(stream.GetMarker(), it.bytes.size());
    }
}

TEST(CStream, CutsLongTextSoThatWhatFollowsIsFound) {
    const struct {
        CStream::StringType type;
        qsizetype length;
    } cases[] = {{CStream::CountedString, 16383}, {CStream::PascalString, 127}};
    for (const auto &[type, length] : cases) {
        CIOHandle stream;
        stream.SetStringType(type);
        stream << QString(20000, u'ä') << CString("next");

        CString text, next;
        stream.SetMarker(0);
        stream >> text >> next;
        EXPECT_EQ(text, QString(length, u'ä'));
        EXPECT_EQ(next, "next");
    }
}

TEST(CStream, ReadsCountedStringsOfUtf16) {
    const struct {
        CStream::NumberType order;
        const char *bytes;
    } cases[] = {{CStream::BigEndian, "fffd 0041 d834 dd1e"}, {CStream::LittleEndian, "fdff 4100 34d8 1edd"}};
    for (const auto &[order, bytes] : cases) {
        CIOHandle stream(hex(bytes));
        stream.SetNumberType(order);
        CString text;
        stream >> text;
        EXPECT_EQ(text, u"A𝄞"_qs);
    }
}

TEST(CStream, EndsTextWithItsChunkWhenTheZeroIsMissing) {
    CIOHandle stream;
    writeChunk(stream, fourChars("name"), "abcd");
    writeChunk(stream, fourChars("next"), "efgh");
    stream.SetStringType(CStream::PaddedString);
    CString text;
    ASSERT_TRUE(stream.OpenFirstChunk(fourChars("name")));
    stream >> text;
    EXPECT_EQ(text, "abcd");
    EXPECT_EQ(stream.LastError(), 0);
}

TEST(CStream, WritesTheHeaderAndThePaddingOfEachChunkType) {
    const struct {
        int type;
        QByteArray bytes;
    } cases[] = {
        {0, "odd!" + hex("00000003") + "abc" + hex("00")},
        {CStream::LittleEndianSizes, "odd!" + hex("03000000") + "abc" + hex("00")},
        {CStream::WideSizes, "odd!" + hex("0000000000000003") + "abc" + hex("00")},
        {CStream::WideSizes | CStream::LittleEndianSizes,
         "odd!" + hex("0300000000000000") + "abc" + hex("00")},
        {CStream::WideSizes | CStream::NoPadding, "odd!" + hex("0000000000000003") + "abc"},
    };
    for (const auto &[type, bytes] : cases) {
        CIOHandle stream;
        stream.SetChunkType(type);
        writeChunk(stream, fourChars("odd!"), "abc");
        EXPECT_EQ(stream.GetDatas(), bytes) << type;
    }
}

TEST_P(EveryChunkType, FindsNestedChunksOfOddLength) {
    CIOHandle stream;
    stream.SetChunkType(GetParam());
    stream.StartWriteChunk(fourChars("form"));
    stream << 'x';
    writeChunk(stream, fourChars("name"), "abc");
    stream.StartWriteChunk(fourChars("deep"));
    writeChunk(stream, fourChars("last"), "defgh");
    stream.FinishWriteChunk();
    stream.FinishWriteChunk();
    writeChunk(stream, fourChars("next"), "i");

    int64_t size = 0;
    ASSERT_TRUE(stream.OpenFirstChunk(fourChars("form"), &size));
    stream.SetMarker(1, CStream::Relative);
    stream.OpenChunkList(size - 1);
    ASSERT_TRUE(stream.OpenFirstChunk(fourChars("deep"), &size));
    stream.OpenChunkList(size);
    ASSERT_EQ(stream.OpenChunk(&size), fourChars("last"));
    EXPECT_EQ(stream.ReadBytes(size), "defgh");
    stream.CloseChunk();
    EXPECT_EQ(stream.OpenChunk(), 0u);
    stream.CloseChunkList();
    stream.CloseChunk();
    EXPECT_FALSE(stream.OpenNextChunk(fourChars("name")));
    ASSERT_TRUE(stream.OpenFirstChunk(fourChars("name"), &size));
    EXPECT_EQ(stream.ReadBytes(size), "abc");
    stream.CloseChunk();
    stream.CloseChunkList();
    stream.CloseChunk();
    ASSERT_EQ(stream.OpenChunk(&size), fourChars("next"));
    EXPECT_EQ(stream.ReadBytes(size), "i");
    EXPECT_EQ(stream.LastError(), 0);
}

INSTANTIATE_TEST_SUITE_P(CStream, EveryChunkType, testing::Values(0, 1, 2, 3, 0x40, 0x41, 0x42, 0x43));

TEST(CStream, BelievesNoSizeBeyondWhatIsThere) {
    const struct {
        int type;
        const char *size;
    } cases[] = {
        {0, "ffffffff"}, // stands for "up to the end"
        {0, "00000009"},
        {CStream::WideSizes, "ffffffffffffffff"},
        {CStream::WideSizes, "7fffffffffffffff"},
    };
    for (const auto &[type, stated] : cases) {
        SCOPED_TRACE(stated);
        CIOHandle stream("data" + hex(stated) + "abc");
        stream.SetChunkType(type);
        int64_t size = 0;
        EXPECT_EQ(stream.OpenChunk(&size), fourChars("data"));
        EXPECT_EQ(size, 3);
        stream.CloseChunk();
        EXPECT_EQ(stream.OpenChunk(), 0u);
    }
}

TEST(CStream, KeepsChunksInsideTheirList) {
    CIOHandle stream("name" + hex("00000064") + "ab" + "next" + hex("00000001") + "cd");
    stream.OpenChunkList(10);
    int64_t size = 0;
    EXPECT_EQ(stream.OpenChunk(&size), fourChars("name"));
    EXPECT_EQ(size, 2);
    stream.CloseChunk();
    EXPECT_EQ(stream.OpenChunk(), 0u);
    stream.CloseChunkList();
    EXPECT_EQ(stream.OpenChunk(&size), fourChars("next"));

    stream.OpenChunkList(0);
    EXPECT_EQ(stream.OpenChunk(), 0u);
}

TEST(CStream, OpensNoChunkInDamagedBytes) {
    const struct {
        int type;
        QByteArray bytes;
    } cases[] = {
        {0, "data" + hex("0000")},
        {0, hex("00000000 00000002 0000")},
        {CStream::WideSizes, "data" + hex("8000000000000000") + "abc"},
    };
    for (const auto &[type, bytes] : cases) {
        CIOHandle stream(bytes);
        stream.SetChunkType(type);
        EXPECT_EQ(stream.OpenChunk(), 0u) << bytes.toHex().constData();
    }
}

TEST(CStream, NeverReadsOutside) {
    const qint64 far = std::numeric_limits<qint64>::max();
    for (const qint64 position : {qint64(2), qint64(3), qint64(1000), far}) {
        SCOPED_TRACE(position);
        CIOHandle stream("abc");
        quint32 number = 1;
        stream.SetMarker(position);
        stream >> number;
        EXPECT_EQ(number, 0u);
        EXPECT_EQ(stream.ReadBytes(far), "");
        stream.SetMarker(far, CStream::Relative);
        EXPECT_EQ(stream.ReadBytes(1), "");
        EXPECT_EQ(stream.LastError(), -1);
        EXPECT_EQ(stream.LastError(), 0);

        stream.SetMarker(-far, CStream::Relative);
        EXPECT_EQ(stream.ReadBytes(far), "abc");
    }
}

TEST(CIOHandle, FillsWhatWasSkippedWithZeros) {
    CIOHandle stream("ab");
    stream.SetMarker(1);
    stream << 'x' << 'y';
    stream.SetMarker(5);
    stream << 'z';
    EXPECT_EQ(stream.GetDatas(), "axy" + hex("0000") + "z");
}
