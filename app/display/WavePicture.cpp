#include "app/display/WavePicture.h"

#include "app/display/Looks.h"
#include "platform/events/Threads.h"

#include <QPainter>
#include <algorithm>
#include <cmath>
#include <memory>

namespace {

/// Mixes two colours. `parts` of 256 come from `over`.
QRgb mixed(QRgb under, QRgb over, uint32_t parts) {
    constexpr uint32_t Others = 0xFF00FF, Half = 0x800080;
    const auto mix = [parts](uint32_t a, uint32_t b) { return a * (256 - parts) + b * parts + Half; };
    return 0xFF000000 | (mix(under & Others, over & Others) >> 8 & Others) |
           (mix(under >> 8 & 0xFF, over >> 8 & 0xFF) & 0xFF00);
}

/// Returns how much of the ground's colour the waveform may get at full scale, in parts of 256. It keeps
/// enough contrast.
uint32_t palest(QRgb wave, QRgb ground) {
    constexpr double LeastContrast = 3;
    constexpr uint32_t InLight = 50, InDark = 90, Step = 10;
    uint32_t parts = qGray(ground) < qGray(wave) ? InDark : InLight;
    while (parts > 0 && contrast(mixed(wave, ground, parts), ground) < LeastContrast)
        parts -= Step;
    return parts;
}

/// The rows of pixels that show a channel.
struct Lane {
    int top, bottom;

    int height() const { return bottom - top; }
    int middle() const { return (top + bottom) / 2; }
};

/// The colours of columns, row by row. The background fades in a few steps, which look smooth enough. The
/// waveform has its full colour at the zero line, and gets paler towards full scale.
struct Shades {
    const QRgb top, below, wave;
    std::vector<QRgb> groundRows, waveRows;

    Shades(QRgb top, QRgb below, QRgb wave, const Lane &lane) : top(top), below(below), wave(wave) {
        constexpr int Steps = 16;
        const uint32_t most = palest(wave, top);
        for (int y = lane.top; y < lane.bottom; y++) {
            const int above = lane.middle() - 1 - y,
                      fromMiddle = std::abs(2 * y + 1 - lane.top - lane.bottom);
            const int step = above < 0 ? 0 : 1 + above * Steps / (lane.middle() - lane.top);
            groundRows.push_back(mixed(below, top, uint32_t(step * 256 / Steps)));
            waveRows.push_back(mixed(wave, top, most * uint32_t(fromMiddle) / uint32_t(lane.height())));
        }
    }
};

/// A range of neighbouring columns with the same colours.
struct Run {
    size_t first, end;
    std::shared_ptr<const Shades> shades;
};

/// The upper and the lower end of the waveform in each column, in pixels from the top.
struct Line {
    std::vector<float> top, bottom;

    explicit Line(size_t count) : top(count, 1e9F), bottom(count, -1e9F) {}
};

/// Draws a row of pixels that are either background or waveform. Written so that the compiler vectorises the
/// loop.
void drawRow(QRgb *pixels, size_t count, float y, const float *top, const float *bottom, QRgb ground,
             QRgb wave) {
    for (size_t i = 0; i < count; i++) {
        const QRgb inside = -QRgb((top[i] < y) & (y < bottom[i]));
        pixels[i] = (wave & inside) | (ground & ~inside);
    }
}

} // namespace

/// The colours of a channel. There are only a few different ones, even if many clips and selected parts
/// alternate.
class WavePicture::LaneLook {
public:
    LaneLook(const WaveColours &colours, const Lane &lane) : _lane(lane) {
        const auto &[top, below, wave] = colours;
        for (size_t i = 0, end = 0; i < wave.size(); i = end) {
            while (end < wave.size() && wave[end] == wave[i] && top[end] == top[i] && below[end] == below[i])
                end++;
            _runs.push_back({i, end, shadesOf(top[i], below[i], wave[i])});
        }
    }

    const Lane &lane() const { return _lane; }
    /// Returns the runs in a range of columns, with positions relative to the beginning of the range.
    std::vector<Run> runs(size_t first, size_t count) const {
        std::vector<Run> found;
        auto run = std::ranges::upper_bound(_runs, first, {}, &Run::end);
        for (; run != _runs.end() && run->first < first + count; ++run)
            found.push_back(
                {std::max(run->first, first) - first, std::min(run->end - first, count), run->shades});
        return found;
    }

private:
    std::shared_ptr<const Shades> shadesOf(QRgb top, QRgb below, QRgb wave) {
        const auto known = std::ranges::find_if(_shades, [=](const auto &each) {
            return each->top == top && each->below == below && each->wave == wave;
        });
        if (known != _shades.end())
            return *known;
        return _shades.emplace_back(std::make_shared<Shades>(top, below, wave, _lane));
    }

    const Lane _lane;
    std::vector<std::shared_ptr<const Shades>> _shades;
    std::vector<Run> _runs;
};

std::vector<WavePicture::LaneLook> WavePicture::looksOf(int height, const std::vector<WaveColours> &colours) {
    std::vector<LaneLook> looks;
    const int lanes = int(colours.size());
    for (int lane = 0; lane < lanes; lane++)
        looks.emplace_back(colours[size_t(lane)], Lane{height * lane / lanes, height * (lane + 1) / lanes});
    return looks;
}

/// A range of columns, drawn by one thread.
struct WavePicture::Stripe {
    const WaveColumns &columns;
    const int64_t first;
    const size_t count;
    uchar *const pixels; ///< the first row of the first column
    const qsizetype bytesPerRow;

    QRgb *row(int y) const { return reinterpret_cast<QRgb *>(pixels + y * bytesPerRow); }
    QMPeak peak(int64_t column, int lane) const {
        return columns.peaks[size_t((column - columns.first) * columns.lanes + lane)];
    }
    Line lineOf(int lane, const Lane &place, const Scale &scale) const;
    void draw(const Run &run, const Line &line, const Lane &lane) const;
    void drawEnds(const Run &run, const Line &line, const Lane &lane) const;
    void draw(const std::vector<LaneLook> &looks, const Scale &scale) const;
};

Line WavePicture::Stripe::lineOf(int lane, const Lane &place, const Scale &scale) const {
    Line line(count);
    const double middle = (place.top + place.bottom) / 2.0, factor = scale.magnification * place.height() / 2;
    for (size_t i = 0; i < count; i++) {
        const int64_t column = first + int64_t(i);
        QMPeak here = peak(column, lane);
        if (here.low > here.high)
            continue;
        // Extends neighbouring columns until they meet half way, because a steep line would have holes
        // otherwise.
        for (const QMPeak &other : {peak(column - 1, lane), peak(column + 1, lane)}) {
            if (other.low > other.high)
                continue;
            here.high = std::max(here.high, (here.high + other.low) / 2);
            here.low = std::min(here.low, (here.low + other.high) / 2);
        }
        const double high = middle - here.high * factor, low = middle - here.low * factor;
        const double missing = std::max(0.0, scale.thickness - (low - high)) / 2;
        line.top[i] = float(std::clamp(high - missing, double(place.top), place.bottom - scale.thickness));
        line.bottom[i] = float(std::clamp(low + missing, place.top + scale.thickness, double(place.bottom)));
    }
    return line;
}

/// Draws a run of columns. Most rows are entirely background or entirely waveform.
void WavePicture::Stripe::draw(const Run &run, const Line &line, const Lane &lane) const {
    const float *const top = &line.top[run.first], *const bottom = &line.bottom[run.first];
    const size_t width = run.end - run.first;
    const auto [highest, fullFrom] = std::minmax_element(top, top + width);
    const auto [fullTo, lowest] = std::minmax_element(bottom, bottom + width);
    for (int y = lane.top; y < lane.bottom; y++) {
        const float centre = float(y) + 0.5F;
        const QRgb ground = run.shades->groundRows[size_t(y - lane.top)];
        const QRgb wave = run.shades->waveRows[size_t(y - lane.top)];
        QRgb *const pixels = row(y) + run.first;
        if (centre <= *highest || *lowest <= centre)
            std::fill_n(pixels, width, ground);
        else if (*fullFrom < centre && centre < *fullTo)
            std::fill_n(pixels, width, wave);
        else
            drawRow(pixels, width, centre, top, bottom, ground, wave);
    }
}

/// Blends the pixels at both ends of each column, where the waveform ends within a pixel.
void WavePicture::Stripe::drawEnds(const Run &run, const Line &line, const Lane &lane) const {
    for (size_t i = run.first; i < run.end; i++) {
        const float high = line.top[i], low = line.bottom[i];
        if (high > low)
            continue;
        for (const int y : {int(high), std::min(int(low), lane.bottom - 1)}) {
            const float covered = std::min(low, float(y + 1)) - std::max(high, float(y));
            const auto shade = size_t(y - lane.top);
            row(y)[i] = mixed(run.shades->groundRows[shade], run.shades->waveRows[shade],
                              uint32_t(covered * 256 + 0.5F));
        }
    }
}

void WavePicture::Stripe::draw(const std::vector<LaneLook> &looks, const Scale &scale) const {
    const size_t offset = size_t(first - columns.first) - 1;
    for (int lane = 0; lane < columns.lanes; lane++) {
        const LaneLook &look = looks[size_t(lane)];
        const Line line = lineOf(lane, look.lane(), scale);
        for (const Run &run : look.runs(offset, count)) {
            draw(run, line, look.lane());
            drawEnds(run, line, look.lane());
        }
    }
}

/// Paints narrow stripes, each of which reaches the painter while it is still in the processor's cache.
void WavePicture::paint(QPainter &painter, int height, const WaveColumns &columns,
                        const std::vector<WaveColours> &colours, const Scale &scale) {
    constexpr int64_t Width = 128;
    QImage image(Width, height, QImage::Format_RGB32);
    const std::vector<LaneLook> looks = looksOf(height, colours);
    const int64_t first = columns.first + 1, end = columns.end() - 1;
    for (int64_t from = first; from < end; from += Width) {
        const int64_t count = std::min(Width, end - from);
        Stripe{columns, from, size_t(count), image.bits(), image.bytesPerLine()}.draw(looks, scale);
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
    const std::vector<LaneLook> looks = looksOf(_image.height(), colours);
    const int64_t first = columns.first + 1, end = columns.end() - 1;
    uchar *const pixels = _image.bits();
    platform::parallelUndisturbed(int((end - first + StripeWidth - 1) / StripeWidth), [&](int part) {
        int64_t from = first + part * StripeWidth;
        const int64_t to = std::min(from + StripeWidth, end);
        while (from < to) {
            // Columns that don't fit at the end of the image continue at its beginning.
            const int64_t count = std::min<int64_t>(to - from, _image.width() - place(from));
            Stripe{columns, from, size_t(count), pixels + qsizetype(sizeof(QRgb)) * place(from),
                   _image.bytesPerLine()}
                .draw(looks, scale);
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
