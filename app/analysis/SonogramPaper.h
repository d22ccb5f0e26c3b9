#pragma once

#include "app/analysis/SonogramPicture.h"

#include <QSize>

class QMProcessing;
class QPainter;

/// A sonogram for paper and picture files. As in its window, the time ruler and the waveform are above it,
/// and frequencies beside it. The background is white.
class SonogramPaper {
public:
    SonogramPaper(const QMSoundData &data, const SonogramLook &look, double step, double left, int width);

    /// Makes the columns. Call it before all others, preferably in the background. Returns false if the task
    /// was cancelled.
    bool collect(QMProcessing &task);

    QSize size() const { return _size; } ///< in points
    const SonogramLook &look() const { return _look; }
    /// Paints at the painter's resolution. Call it on the main thread.
    void paint(QPainter &painter, double pixelsPerPoint) const;

private:
    const QMSoundData _data;
    const SonogramLook _look;
    const double _step, _left;
    const QSize _size;
    std::map<int64_t, SonogramColumn> _columns;
};
