#pragma once

#include <QColor>

namespace platform {

/// Returns the contrast ratio of two colours: 1 if they are the same, 21 for black and white. Lines need 3,
/// texts 4.5.
double contrast(QRgb a, QRgb b);

/// Returns a colour with another one, which may be translucent, painted over it.
QRgb over(QRgb under, const QColor &colour, double strength = 1);

} // namespace platform
