#include "app/analysis/SonogramPicture.h"

#include <algorithm>
#include <cmath>

static QRgb *rowOf(QImage &image, int y) { return reinterpret_cast<QRgb *>(image.scanLine(y)); }

static const QRgb *rowOf(const QImage &image, int y) {
    return reinterpret_cast<const QRgb *>(image.constScanLine(y));
}

void SonogramPicture::draw(const SonogramLook &look, double step, const ColumnRange &range,
                           const Columns &columns) {
    const QImage old = _image;
    const double oldStep = std::exchange(_step, step);
    const int64_t oldFirst = std::exchange(_first, range.first);
    const int width = int(range.second - range.first), height = look.analysis.rows;
    _image = QImage(width, height, QImage::Format_RGB32);
    _image.fill(look.colors.front());

    constexpr int Together = 16; // columns written together, since their pixels share cache lines
    const auto last = float(look.colors.size() - 1);
    const float scale = last / float(look.range), quietest = float(look.quietest());
    for (int from = 0; from < width; from += Together) {
        std::array<const float *, Together> known = {};
        for (int i = 0; i < std::min(Together, width - from); ++i) {
            const SonogramColumn *column = columns(range.first + from + i);
            if (column && int(column->size()) == height)
                known[size_t(i)] = column->data();
            else if (!old.isNull())
                copyOld(old, oldStep, oldFirst, from + i);
        }
        for (int y = 0; y < height; ++y) {
            QRgb *pixels = rowOf(_image, y) + from;
            for (size_t i = 0; i < Together; ++i)
                if (known[i])
                    pixels[i] =
                        look.colors[size_t(std::clamp((known[i][y] - quietest) * scale, 0.0f, last) + 0.5f)];
        }
    }
}

void SonogramPicture::copyOld(const QImage &old, double oldStep, int64_t oldFirst, int x) {
    const double position = (double(_first + x) + 0.5) * _step;
    const auto from = int64_t(std::floor(position / oldStep)) - oldFirst;
    if (from < 0 || from >= old.width())
        return;
    for (int y = 0; y < _image.height(); ++y)
        rowOf(_image, y)[x] = rowOf(old, y * old.height() / _image.height())[from];
}
