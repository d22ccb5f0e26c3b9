#include "platform/base/Numbers.h"

#include <gtest/gtest.h>

namespace {

struct Typed {
    const char *language;
    const char *text;
    /// The expected values in a field that takes no thousands, and in one that does.
    std::optional<double> small, large;
};

const Typed typed[] = {
    {"en_US", "-3.5", -3.5, -3.5},
    {"en_US", "-3,5", -3.5, -3.5},
    {"de_DE", "-3,5", -3.5, -3.5},
    {"de_DE", "-3.5", -3.5, -3.5},
    {"en_US", "12,000", 12, 12000},
    {"en_US", "12.000", 12, 12},
    {"de_DE", "12.000", 12, 12000},
    {"de_DE", "12,000", 12, 12},
    {"en_US", "0,125", 0.125, 0.125},
    {"fr_FR", "1.500", 1.5, 1.5},
    {"fr_FR", "12\u202f000,5", 12000.5, 12000.5},
    {"de_CH", "12’000.5", 12000.5, 12000.5},
    {"en_US", "1,234,567", 1234567, 1234567},
    {"en_US", "1.234,5", 1234.5, 1234.5},
    {"en_US", ".5", 0.5, 0.5},
    {"ar_EG", "\u061c-٣٫٥", -3.5, -3.5},
    {"ar_EG", "١٢٬٠٠٠", 12, 12000},
    {"fa_IR", "\u200e−۳٫۵", -3.5, -3.5},
    {"en_US", "1,23,4", {}, {}},
    {"en_US", "1..5", {}, {}},
    {"en_US", "-", {}, {}},
    {"en_US", "1e3", {}, {}},
};

} // namespace

TEST(Numbers, AreUnderstoodAsPeopleTypeThem) {
    for (const Typed &each : typed) {
        QLocale::setDefault(QLocale(each.language));
        EXPECT_EQ(platform::typedNumber(each.text, false), each.small) << each.language << ' ' << each.text;
        EXPECT_EQ(platform::typedNumber(each.text, true), each.large) << each.language << ' ' << each.text;
    }
    QLocale::setDefault(QLocale::c());
}
