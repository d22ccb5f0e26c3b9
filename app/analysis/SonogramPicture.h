#pragma once

#include "app/analysis/SonogramColumns.h"

#include <QImage>

/// How columns of a sonogram are drawn.
struct SonogramLook {
    SonogramAnalysis analysis;
    double gain = 10;              ///< in dB; levels above -gain have the last colour
    double range = 80;             ///< in dB; the distance from there to the first colour
    std::vector<QRgb> colors = {}; ///< from quiet to loud

    double loudest() const { return -gain; } ///< in dB
    double quietest() const { return -gain - range; }
};

/// The picture of a sonogram, in which each column and each row is one pixel. Columns that aren't known yet
/// are taken from the previous picture, moved and stretched to their place.
class SonogramPicture {
public:
    /// Returns null for unknown columns.
    using Columns = std::function<const SonogramColumn *(int64_t index)>;

    void draw(const SonogramLook &look, double step, const ColumnRange &range, const Columns &columns);

    const QImage &image() const { return _image; }
    int64_t first() const { return _first; } ///< the number of the leftmost column

private:
    void copyOld(const QImage &old, double oldStep, int64_t oldFirst, int x);

    QImage _image;
    double _step = 1;
    int64_t _first = 0;
};
