#pragma once

#include <QLocale>
#include <optional>

namespace platform {

/// How numbers are shown: with the desktop's signs, but always in the digits that all other texts have.
QLocale numberLocale();

/// Returns a number as numberLocale() writes it, with so many decimals and nothing between thousands.
QString shownNumber(double number, int decimals);

/// Writes the digits and signs of any script as programs do: "٣٫٥" becomes "3.5". Marks that only say in
/// which direction to read are gone.
QString withPlainDigits(const QString &text);

/// Returns the number that somebody typed, and none where the text isn't one. A point or comma that stands
/// alone is the decimal sign, whatever the desktop writes. Only where thousands make sense does "12,000" in
/// English, or "12.000" in German, mean twelve thousand.
std::optional<double> typedNumber(const QString &text, bool hasThousands);

} // namespace platform
