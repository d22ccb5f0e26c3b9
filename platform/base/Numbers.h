#pragma once

#include <QLocale>
#include <optional>

namespace platform {

/// Returns the locale for showing numbers: with the desktop's signs, but always in the digits that all other
/// texts have.
QLocale numberLocale();

/// Returns a number as numberLocale() writes it, with so many decimals and nothing between thousands.
QString shownNumber(double number, int decimals);

/// Converts digits and signs of any script to those of programs: "٣٫٥" becomes "3.5". Removes marks for the
/// direction of reading.
QString withPlainDigits(const QString &text);

/// Returns the number that somebody typed, or no value if the text isn't one. A single point or comma is a
/// decimal sign, whatever the desktop writes. Only with hasThousands does "12,000" in English, or "12.000" in
/// German, mean twelve thousand.
std::optional<double> typedNumber(const QString &text, bool hasThousands);

} // namespace platform
