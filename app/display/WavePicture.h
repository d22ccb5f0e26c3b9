#pragma once

#include "app/display/WaveColumns.h"

#include <QImage>
#include <utility>

class QPainter;

/// The colours of a row of columns in one lane: of the waveform, and of the background at the top, from where
/// it fades to that of the lower half.
struct WaveColours {
    std::vector<QRgb> top, below, wave;
};

/// The picture of a waveform, in pixels of the screen. While it scrolls, columns that are finished stay.
class WavePicture {
public:
    using Range = std::pair<int64_t, int64_t>;

    struct Scale {
        double magnification; ///< 1: full scale is as high as the lane
        double thickness;     ///< at least, of the line
    };
    /// Paints columns at once, from the left edge on, and keeps nothing: twice as fast where each frame shows
    /// others. The first and the last column only tell where the line comes from and goes to.
    static void paint(QPainter &painter, int height, const WaveColumns &columns,
                      const std::vector<WaveColours> &colours, const Scale &scale);

    /// Forgets what was drawn.
    void clear() { _finished = {0, 0}; }
    /// Columns with another step are others. Yes: there were such before.
    bool setStep(double step);
    /// Moves to where the first column of pixels is that one of the timeline, and answers what has to be
    /// drawn there.
    std::vector<Range> moveTo(const QSize &size, int64_t first);

    /// Draws columns, in the same way. What isn't final will be asked for again.
    void draw(const WaveColumns &columns, const std::vector<WaveColours> &colours, const Scale &scale,
              bool final);

    void paint(QPainter &painter, const QRect &pixels) const;

private:
    static constexpr int64_t StripeWidth = 512;
    class LaneLook;
    struct Stripe;
    static std::vector<LaneLook> looksOf(int height, const std::vector<WaveColours> &colours);
    int place(int64_t column) const;

    QImage _image; // column c is at c modulo the width
    double _step = 0;
    int64_t _first = 0;
    Range _finished = {0, 0};
};
