#include "app/display/WavePicture.h"

#include "app/display/Looks.h"
#include "platform/events/Threads.h"

#include <QPainter>
#include <algorithm>
#include <cmath>

/// A stripe of columns, which one thread draws.
struct WavePicture::Stripe {
    const WaveColumns &columns;
    const int64_t first;
    const size_t count;
    uchar *const pixels; ///< the first row of its first column
    const qsizetype bytesPerRow;

    QRgb *row(int y) const { return reinterpret_cast<QRgb *>(pixels + y * bytesPerRow); }
    QMPeak peak(int64_t column, int lane) const {
        return columns.peaks[size_t((column - columns.first) * columns.lanes + lane)];
    }
    void draw(int height, const std::vector<WaveColours> &colours, const Scale &scale) const;
    void draw(int lane, int top, int bottom, const WaveColours &colours, const Scale &scale) const;
};

namespace {

/// From where to where the waveform reaches in each column, in pixels from the top.
struct Line {
    std::vector<float> top, bottom;

    explicit Line(size_t count) : top(count, 1e9F), bottom(count, -1e9F) {}
};

/// Of 256 parts.
QRgb mixed(QRgb under, QRgb over, uint32_t parts) {
    constexpr uint32_t Others = 0xFF00FF, Half = 0x800080;
    const auto mix = [parts](uint32_t a, uint32_t b) { return a * (256 - parts) + b * parts + Half; };
    return 0xFF000000 | (mix(under & Others, over & Others) >> 8 & Others) |
           (mix(under >> 8 & 0xFF, over >> 8 & 0xFF) & 0xFF00);
}

/// The background of a lane, row by row. It fades in few steps, as the eye sees no more.
class Ground {
public:
    Ground(const QRgb *atTop, const QRgb *below, size_t count, int top, int middle) :
        _count(count), _top(top), _middle(middle), _rows(count * (Steps + 1)) {
        for (uint32_t step = 0; step <= Steps; step++)
            for (size_t i = 0; i < count; i++)
                _rows[step * count + i] = mixed(below[i], atTop[i], step * 256 / Steps);
    }
    const QRgb *at(int y) const {
        const int step = y < _middle ? 1 + (_middle - 1 - y) * int(Steps) / (_middle - _top) : 0;
        return &_rows[size_t(step) * _count];
    }

private:
    static constexpr uint32_t Steps = 16;
    const size_t _count;
    const int _top, _middle;
    std::vector<QRgb> _rows;
};

/// How much of the ground the waveform takes on at full scale, of 256 parts. It stays well to be seen there.
uint32_t palest(QRgb wave, QRgb ground) {
    constexpr double LeastContrast = 3;
    constexpr uint32_t InLight = 50, InDark = 90, Step = 10;
    uint32_t parts = qGray(ground) < qGray(wave) ? InDark : InLight;
    while (parts > 0 && contrast(mixed(wave, ground, parts), ground) < LeastContrast)
        parts -= Step;
    return parts;
}

/// The colours of the waveform in a lane, row by row: full at the zero line, paler towards full scale.
class Wave {
public:
    /// Neighbouring columns with the same colours.
    struct Run {
        size_t first, end;
        size_t shades;
    };

    Wave(const QRgb *wave, const QRgb *ground, size_t count, int top, int bottom) :
        _top(top), _bottom(bottom), _row(count) {
        for (size_t i = 0, end = 0; i < count; i = end) {
            while (end < count && wave[end] == wave[i] && ground[end] == ground[i])
                end++;
            _runs.push_back({i, end, shadesOf(wave[i], ground[i])});
        }
    }
    const std::vector<Run> &runs() const { return _runs; }
    QRgb at(const Run &run, int y) const { return _shades[run.shades].rows[size_t(y - _top)]; }
    /// All columns. They hold until the next call.
    const QRgb *at(int y) {
        for (const Run &run : _runs)
            std::fill(_row.begin() + ptrdiff_t(run.first), _row.begin() + ptrdiff_t(run.end), at(run, y));
        return _row.data();
    }

private:
    struct Shades {
        QRgb wave, ground;
        std::vector<QRgb> rows;
    };

    /// There are few, however many clips and selected parts take turns.
    size_t shadesOf(QRgb wave, QRgb ground) {
        const auto known = std::ranges::find_if(
            _shades, [=](const Shades &each) { return each.wave == wave && each.ground == ground; });
        if (known != _shades.end())
            return size_t(known - _shades.begin());
        Shades made = {wave, ground, {}};
        const uint32_t most = palest(wave, ground);
        for (int y = _top; y < _bottom; y++)
            made.rows.push_back(
                mixed(wave, ground,
                      most * uint32_t(std::abs(2 * y + 1 - _top - _bottom)) / uint32_t(_bottom - _top)));
        _shades.push_back(std::move(made));
        return _shades.size() - 1;
    }

    const int _top, _bottom;
    std::vector<Shades> _shades;
    std::vector<Run> _runs;
    std::vector<QRgb> _row;
};

/// A row of pixels that are either background or waveform. The compiler makes vectors of this loop.
void drawRow(QRgb *pixels, size_t count, float y, const float *top, const float *bottom, const QRgb *ground,
             const QRgb *wave) {
    for (size_t i = 0; i < count; i++) {
        const QRgb inside = -QRgb((top[i] < y) & (y < bottom[i]));
        pixels[i] = (wave[i] & inside) | (ground[i] & ~inside);
    }
}

} // namespace

void WavePicture::Stripe::draw(int lane, int top, int bottom, const WaveColours &colours,
                               const Scale &scale) const {
    Line line(count);
    const double middle = (top + bottom) / 2.0, factor = scale.magnification * (bottom - top) / 2;
    for (size_t i = 0; i < count; i++) {
        const int64_t column = first + int64_t(i);
        QMPeak here = peak(column, lane);
        if (here.low > here.high)
            continue;
        // Neighbours meet half way, or a steep line would have holes.
        for (const QMPeak &other : {peak(column - 1, lane), peak(column + 1, lane)}) {
            if (other.low > other.high)
                continue;
            here.high = std::max(here.high, (here.high + other.low) / 2);
            here.low = std::min(here.low, (here.low + other.high) / 2);
        }
        const double high = middle - here.high * factor, low = middle - here.low * factor;
        const double missing = std::max(0.0, scale.thickness - (low - high)) / 2;
        line.top[i] = float(std::clamp(high - missing, double(top), bottom - scale.thickness));
        line.bottom[i] = float(std::clamp(low + missing, top + scale.thickness, double(bottom)));
    }

    const size_t offset = size_t(first - columns.first) - 1;
    Wave wave(&colours.wave[offset], &colours.top[offset], count, top, bottom);
    const Ground ground(&colours.top[offset], &colours.below[offset], count, top, (top + bottom) / 2);
    const float highest = std::ranges::min(line.top), lowest = std::ranges::max(line.bottom);
    for (int y = top; y < bottom; y++) {
        const float centre = float(y) + 0.5F;
        if (highest < centre && centre < lowest)
            drawRow(row(y), count, centre, line.top.data(), line.bottom.data(), ground.at(y), wave.at(y));
        else
            std::copy_n(ground.at(y), count, row(y));
    }
    // Both ends of each column lie somewhere within a pixel.
    for (const Wave::Run &run : wave.runs())
        for (size_t i = run.first; i < run.end; i++) {
            const float high = line.top[i], low = line.bottom[i];
            if (high > low)
                continue;
            for (const int y : {int(high), std::min(int(low), bottom - 1)}) {
                const float covered = std::min(low, float(y + 1)) - std::max(high, float(y));
                row(y)[i] = mixed(ground.at(y)[i], wave.at(run, y), uint32_t(covered * 256 + 0.5F));
            }
        }
}

void WavePicture::Stripe::draw(int height, const std::vector<WaveColours> &colours,
                               const Scale &scale) const {
    for (int lane = 0; lane < columns.lanes; lane++)
        draw(lane, height * lane / columns.lanes, height * (lane + 1) / columns.lanes, colours[size_t(lane)],
             scale);
}

/// In stripes so narrow that each is painted while the processor still has it at hand.
void WavePicture::paint(QPainter &painter, int height, const WaveColumns &columns,
                        const std::vector<WaveColours> &colours, const Scale &scale) {
    constexpr int64_t Width = 128;
    QImage image(Width, height, QImage::Format_RGB32);
    const int64_t first = columns.first + 1, end = columns.end() - 1;
    for (int64_t from = first; from < end; from += Width) {
        const int64_t count = std::min(Width, end - from);
        Stripe{columns, from, size_t(count), image.bits(), image.bytesPerLine()}.draw(height, colours, scale);
        painter.drawImage(QPoint(int(from - first), 0), image, QRect(0, 0, int(count), height));
    }
}

int WavePicture::place(int64_t column) const {
    const int64_t width = _image.width(), place = column % width;
    return int(place < 0 ? place + width : place);
}

bool WavePicture::setStep(double step) {
    if (step == _step)
        return false;
    clear();
    return std::exchange(_step, step) != 0;
}

std::vector<WavePicture::Range> WavePicture::moveTo(const QSize &size, int64_t first) {
    if (_image.size() != size) {
        _image = QImage(size, QImage::Format_RGB32);
        clear();
    }
    _first = first;
    const int64_t end = first + _image.width();
    const Range kept = {std::max(first, _finished.first), std::min(end, _finished.second)};
    if (kept.first >= kept.second) {
        _finished = {first, first};
        return {{first, end}};
    }
    _finished = kept;
    std::vector<Range> missing;
    if (first < kept.first)
        missing.push_back({first, kept.first});
    if (kept.second < end)
        missing.push_back({kept.second, end});
    return missing;
}

void WavePicture::draw(const WaveColumns &columns, const std::vector<WaveColours> &colours,
                       const Scale &scale, bool final) {
    const int height = _image.height();
    const int64_t first = columns.first + 1, end = columns.end() - 1;
    uchar *const pixels = _image.bits();
    platform::parallelUndisturbed(int((end - first + StripeWidth - 1) / StripeWidth), [&](int part) {
        int64_t from = first + part * StripeWidth;
        const int64_t to = std::min(from + StripeWidth, end);
        while (from < to) {
            // In the image, the columns may go on at its beginning.
            const int64_t count = std::min<int64_t>(to - from, _image.width() - place(from));
            Stripe{columns, from, size_t(count), pixels + qsizetype(sizeof(QRgb)) * place(from),
                   _image.bytesPerLine()}
                .draw(height, colours, scale);
            from += count;
        }
    });
    if (!final)
        return;
    if (_finished.first == _finished.second)
        _finished = {first, first};
    if (end == _finished.first)
        _finished.first = first;
    else if (first == _finished.second)
        _finished.second = end;
}

void WavePicture::paint(QPainter &painter, const QRect &pixels) const {
    const int seam = _image.width() - place(_first);
    for (const QRect &part :
         {QRect(0, 0, seam, _image.height()), QRect(seam, 0, _image.width() - seam, _image.height())}) {
        const QRect visible = part & pixels;
        if (!visible.isEmpty())
            painter.drawImage(
                visible.topLeft(), _image,
                QRect(place(_first + visible.x()), visible.y(), visible.width(), visible.height()));
    }
}
