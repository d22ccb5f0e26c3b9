#pragma once

#include "app/analysis/SonogramPicture.h"

#include <QSize>

class QMProcessing;
class QPainter;

/// A sonogram as its window shows it, for paper and picture files: the time, the waveform, and the sonogram
/// with its frequencies, on white.
class SonogramPaper {
public:
    SonogramPaper(const QMSoundData &data, const SonogramLook &look, double step, double left, int width);

    /// Makes the columns: first of all, and best in the background. No: the task was cancelled.
    bool collect(QMProcessing &task);

    QSize size() const { return _size; } ///< points
    const SonogramLook &look() const { return _look; }
    /// The main thread's. As fine as the painter's pixels, of which so many are a point.
    void paint(QPainter &painter, double pixelsPerPoint) const;

private:
    const QMSoundData _data;
    const SonogramLook _look;
    const double _step, _left;
    const QSize _size;
    std::map<int64_t, SonogramColumn> _columns;
};
