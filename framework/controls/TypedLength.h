#pragma once

#include <QString>
#include <optional>

/// What lengths are worth that people type, in frames.
struct TypedUnits {
    double second;
    double beat;
    double alone; ///< a number without a unit
};

/// A length as people type it, whatever pattern the display has: "90", "2.5", "1:30", "1:02:03.5", "2'30",
/// "1 min 30 s", "250 ms", "4 beats". A comma is as good as a point, and parts the thousands of frames where
/// the desktop does so. None: it makes no sense.
std::optional<double> typedLength(const QString &text, const TypedUnits &units);
