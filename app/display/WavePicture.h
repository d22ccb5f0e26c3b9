#pragma once

#include "app/display/WaveColumns.h"

#include <QImage>
#include <utility>

class QPainter;

/// The colours of a row of columns in one lane. The background fades from `top` to `below`, which fills the
/// lower half.
struct WaveColours {
    std::vector<QRgb> top, below, wave;
};

/// The picture of a waveform, in pixels of the screen. Finished columns are reused when the view scrolls.
class WavePicture {
public:
    using Range = std::pair<int64_t, int64_t>;

    struct Scale {
        double magnification; ///< with 1, full scale fills the height of the lane
        double thickness;     ///< the minimum thickness of the line
    };
    /// Paints columns from the left edge on, without keeping them. This is twice as fast if each picture
    /// shows other columns. The first and the last column aren't painted; they only show how the line
    /// continues.
    static void paint(QPainter &painter, int height, const WaveColumns &columns,
                      const std::vector<WaveColours> &colours, const Scale &scale);

    /// Forgets the picture.
    void clear() { _finished = {0, 0}; }
    /// Sets the frames per column, which makes old columns useless. Returns true if there were any.
    bool setStep(double step);
    /// Moves the picture so that it begins with column `first` of the timeline. Returns the ranges of columns
    /// that have to be drawn.
    std::vector<Range> moveTo(const QSize &size, int64_t first);

    /// Draws columns, with the first and the last one as in paint(). If they aren't final, moveTo() will
    /// return them again.
    void draw(const WaveColumns &columns, const std::vector<WaveColours> &colours, const Scale &scale,
              bool final);

    void paint(QPainter &painter, const QRect &pixels) const;

private:
    static constexpr int64_t StripeWidth = 512;
    class LaneLook;
    struct Stripe;
    static std::vector<LaneLook> looksOf(int height, const std::vector<WaveColours> &colours);
    int place(int64_t column) const;

    QImage _image; // column c is at x = c modulo the width
    double _step = 0;
    int64_t _first = 0;
    Range _finished = {0, 0};
};
