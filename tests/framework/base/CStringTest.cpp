#include "framework/base/CString.h"

#include <gtest/gtest.h>

using platform::Encoding;

TEST(CString, TakesBytesThatAreNotOfTheirEncodingAsTheNextBest) {
    EXPECT_EQ(CString("\x8a", Encoding::MacRoman), u"ä"_qs);
    EXPECT_EQ(CString("\xc3\xa4", Encoding::Ascii), u"ä"_qs);
    EXPECT_EQ(CString("\x8a"), u"ä"_qs);
}

TEST(CString, ComparesExactlyAndSortsByNumber) {
    EXPECT_NE(CString("A"), "a");
    EXPECT_LT(CString("a9"), "a10");
    EXPECT_GT("Track 100", CString("Track 20"));
}

TEST(CString, IsCutBehindAWholeCharacter) {
    const struct {
        QString text;
        Encoding encoding;
        qsizetype most;
        QString left;
    } cases[] = {
        {u"aää"_qs, Encoding::Utf8, 5, u"aää"_qs},    {u"aää"_qs, Encoding::Utf8, 4, u"aä"_qs},
        {u"a𝄞𝄞"_qs, Encoding::Utf8, 8, u"a𝄞"_qs},     {u"a𝄞𝄞"_qs, Encoding::Utf8, 4, u"a"_qs},
        {u"äää"_qs, Encoding::MacRoman, 2, u"ää"_qs},
    };
    for (const auto &it : cases)
        EXPECT_EQ(CString(it.text).c_str(it.encoding, it.most), CString(it.left).c_str(it.encoding));
}
