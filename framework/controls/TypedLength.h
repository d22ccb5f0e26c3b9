#pragma once

#include <QString>
#include <optional>

/// The lengths of the units that people type, in frames.
struct TypedUnits {
    double second;
    double beat;
    double alone; ///< the unit of a number that has none
};

/// Returns the length that a text means in frames, in any of the forms that people type, whatever the format
/// of the display: "90", "2.5", "1:30", "1:02:03.5", "2'30", "1 min 30 s", "250 ms", "4 beats". A comma may
/// be a decimal sign, or separate the thousands of frames where the desktop does so. Returns no value if the
/// text makes no sense.
std::optional<double> typedLength(const QString &text, const TypedUnits &units);
