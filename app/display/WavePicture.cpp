#include "app/display/WavePicture.h"

#include "platform/events/Threads.h"

#include <QPainter>
#include <algorithm>
#include <array>
#include <cmath>

/// From where to where the waveform reaches in each column of a lane but the outermost, in pixels from the
/// top.
struct WavePicture::Line {
    std::vector<float> top, bottom;

    Line(const WaveColumns &columns, int lane, double laneTop, double height, const Scale &scale) {
        const size_t count = size_t(columns.end() - columns.first) - 2;
        top.assign(count, 1e9F);
        bottom.assign(count, -1e9F);
        const double middle = laneTop + height / 2, factor = scale.magnification * height / 2;
        const auto peak = [&](size_t column) {
            return columns.peaks[column * size_t(columns.lanes) + size_t(lane)];
        };
        for (size_t i = 0; i < count; i++) {
            QMPeak here = peak(i + 1);
            if (here.low > here.high)
                continue;
            // Neighbours meet half way, or a steep line would have holes.
            for (const QMPeak &other : {peak(i), peak(i + 2)}) {
                if (other.low > other.high)
                    continue;
                here.high = std::max(here.high, (here.high + other.low) / 2);
                here.low = std::min(here.low, (here.low + other.high) / 2);
            }
            double high = middle - here.high * factor, low = middle - here.low * factor;
            const double missing = std::max(0.0, scale.thickness - (low - high)) / 2;
            high = std::clamp(high - missing, laneTop, laneTop + height - scale.thickness);
            low = std::clamp(low + missing, laneTop + scale.thickness, laneTop + height);
            top[i] = float(high);
            bottom[i] = float(low);
        }
    }
};

namespace {

QRgb mixed(QRgb under, QRgb over, float part) {
    const auto mix = [part](int a, int b) { return a + int(std::lround(float(b - a) * part)); };
    return qRgb(mix(qRed(under), qRed(over)), mix(qGreen(under), qGreen(over)),
                mix(qBlue(under), qBlue(over)));
}

/// The background of a lane, row by row. It fades in few steps, as the eye sees no more.
class Ground {
public:
    Ground(const WaveColours &colours, int top, int middle) : _top(top), _middle(middle) {
        for (int step = 0; step <= Steps; step++) {
            std::vector<QRgb> &row = _rows[size_t(step)] = colours.below;
            for (size_t i = 0; step > 0 && i < row.size(); i++)
                row[i] = mixed(row[i], colours.top[i], float(step) / Steps);
        }
    }
    const QRgb *at(int y) const {
        const int step = y < _middle ? 1 + (_middle - 1 - y) * Steps / (_middle - _top) : 0;
        return _rows[size_t(step)].data();
    }

private:
    static constexpr int Steps = 16;
    const int _top, _middle;
    std::array<std::vector<QRgb>, Steps + 1> _rows;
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

int WavePicture::place(int64_t column) const {
    const int64_t width = _image.width(), place = column % width;
    return int(place < 0 ? place + width : place);
}

std::vector<WavePicture::Range> WavePicture::moveTo(const QSize &size, double step, int64_t first) {
    if (_image.size() != size)
        _image = QImage(size, QImage::Format_RGB32);
    else if (_step == step)
        return moveTo(first);
    _step = step;
    clear();
    return moveTo(first);
}

std::vector<WavePicture::Range> WavePicture::moveTo(int64_t first) {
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
    const auto count = size_t(end - first);
    uchar *const bytes = _image.bits();
    const auto row = [&](int y) { return reinterpret_cast<QRgb *>(bytes + y * _image.bytesPerLine()); };
    // In the image, the columns may go on at its beginning.
    const auto start = size_t(place(first));
    const size_t head = std::min(count, size_t(_image.width()) - start);

    for (int lane = 0; lane < columns.lanes; lane++) {
        const int top = height * lane / columns.lanes, bottom = height * (lane + 1) / columns.lanes;
        const Line line(columns, lane, top, bottom - top, scale);
        const Ground ground(colours[size_t(lane)], top, (top + bottom) / 2);
        const std::vector<QRgb> &wave = colours[size_t(lane)].wave;
        const int rows = std::max(1, int((1 << 17) / count));
        platform::parallel((bottom - top + rows - 1) / rows, [&](int part) {
            const int from = top + part * rows;
            for (int y = from; y < std::min(from + rows, bottom); y++) {
                const QRgb *under = ground.at(y);
                const float *high = line.top.data(), *low = line.bottom.data();
                const float centre = float(y) + 0.5F;
                drawRow(row(y) + start, head, centre, high, low, under, wave.data());
                drawRow(row(y), count - head, centre, high + head, low + head, under + head,
                        wave.data() + head);
            }
        });
        // Both ends of each column lie somewhere within a pixel.
        for (size_t i = 0; i < count; i++) {
            const float high = line.top[i], low = line.bottom[i];
            if (high > low)
                continue;
            const size_t x = i < head ? start + i : i - head;
            for (const int y : {int(high), int(low)}) {
                const float covered = std::min(low, float(y + 1)) - std::max(high, float(y));
                if (y < bottom)
                    row(y)[x] = mixed(ground.at(y)[i], wave[i], covered);
            }
        }
    }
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
