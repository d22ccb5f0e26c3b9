#pragma once

#include <QColor>

namespace platform {

/// How well two colours are told apart: 1 for the same, 21 for black and white. Lines need 3, texts 4.5.
double contrast(QRgb a, QRgb b);

/// A colour with another, which may be translucent, over it.
QRgb over(QRgb under, const QColor &colour, double strength = 1);

} // namespace platform
