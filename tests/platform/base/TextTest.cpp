#include "platform/base/Text.h"

#include <gtest/gtest.h>

using platform::compareNames;
using platform::decodeText;
using platform::encodeText;
using platform::Encoding;

TEST(Text, IsWrittenInItsEncodingAndReadBack) {
    const struct {
        Encoding encoding;
        QString text;
        QByteArray bytes;
    } cases[] = {
        {Encoding::MacRoman, u"Ärger €1"_qs,
         "\x80rger \xdb"
         "1"},
        {Encoding::Latin1, u"Ärger"_qs, "\xc4rger"},
        {Encoding::WindowsLatin1, u"“€”"_qs, "\x93\x80\x94"},
        {Encoding::Ascii, u"plain"_qs, "plain"},
        {Encoding::Utf8, u"Ä𝄞"_qs, "\xc3\x84\xf0\x9d\x84\x9e"},
        {Encoding::Utf16BigEndian, u"A𝄞"_qs, QByteArray("\0A\xd8\x34\xdd\x1e", 6)},
        {Encoding::Utf16LittleEndian, u"A𝄞"_qs, QByteArray("A\0\x34\xd8\x1e\xdd", 6)},
        {Encoding::Utf16, u"A"_qs,
         QByteArray("\xff\xfe"
                    "A\0",
                    4)},
        {Encoding::Utf8, u""_qs, ""},
    };
    for (const auto &it : cases) {
        SCOPED_TRACE(uint32_t(it.encoding));
        EXPECT_EQ(encodeText(it.text, it.encoding).toHex(' '), it.bytes.toHex(' '));
        EXPECT_EQ(decodeText(it.bytes, it.encoding), it.text);
    }
}

TEST(Text, OfAnotherEncodingIsRefused) {
    EXPECT_EQ(decodeText("\xc4rger", Encoding::Utf8), std::nullopt);
    EXPECT_EQ(decodeText("cut \xe2\x82", Encoding::Utf8), std::nullopt);
    EXPECT_EQ(decodeText("\xc4rger", Encoding::Ascii), std::nullopt);
    EXPECT_EQ(decodeText("odd", Encoding::Utf16BigEndian), std::nullopt);
    EXPECT_EQ(decodeText("abc", Encoding(0x0a01)), std::nullopt);
}

TEST(Text, IsReadBigEndianWithoutAByteOrderMark) {
    EXPECT_EQ(decodeText(QByteArray("\0A", 2), Encoding::Utf16), u"A"_qs);
    EXPECT_EQ(decodeText(QByteArray("\xfe\xff\0A", 4), Encoding::Utf16), u"A"_qs);
}

TEST(Text, GetsAQuestionMarkForWhatTheEncodingLacks) {
    EXPECT_EQ(encodeText(u"Ä → 𝄞!"_qs, Encoding::Latin1), "\xc4 ? ?!");
    EXPECT_EQ(encodeText(u"Ä → 𝄞!"_qs, Encoding::MacRoman), "\x80 ? ?!");
    EXPECT_EQ(encodeText(u"Ä"_qs, Encoding::Ascii), "?");
}

TEST(Text, NamesAreOrderedAsPeopleSortThem) {
    EXPECT_LT(compareNames(u"a9"_qs, u"a10"_qs), 0);
    EXPECT_GT(compareNames(u"Track 100"_qs, u"Track 20"_qs), 0);
    EXPECT_LT(compareNames(u"Ärger"_qs, u"Zebra"_qs), 0);
    EXPECT_LT(compareNames(u"apple"_qs, u"Banana"_qs), 0);
    EXPECT_EQ(compareNames(u"caf\u00e9"_qs, u"cafe\u0301"_qs), 0);
}
