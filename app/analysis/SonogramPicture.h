#pragma once

#include "app/analysis/SonogramColumns.h"

#include <QImage>

/// How the columns of a sonogram become a picture.
struct SonogramLook {
    SonogramAnalysis analysis;
    double gain = 10;              ///< dB: what is as loud as this is below 0 has the last colour
    double range = 80;             ///< dB from there down to the first colour
    std::vector<QRgb> colors = {}; ///< from quiet to loud

    double loudest() const { return -gain; } ///< dB
    double quietest() const { return -gain - range; }
};

/// A column is a pixel wide, and a row a pixel high. Where a column isn't known yet, the picture before
/// stays, moved and stretched to where it belongs.
class SonogramPicture {
public:
    using Columns = std::function<const SonogramColumn *(int64_t index)>; ///< null: unknown

    void draw(const SonogramLook &look, double step, const ColumnRange &range, const Columns &columns);

    const QImage &image() const { return _image; }
    int64_t first() const { return _first; } ///< the column at its left edge

private:
    void copyOld(const QImage &old, double oldStep, int64_t oldFirst, int x);

    QImage _image;
    double _step = 1;
    int64_t _first = 0;
};
