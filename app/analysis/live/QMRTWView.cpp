/*
 * Condenses the sound into one pair of peaks per column and paints them as bars behind a moving
 * cursor. advance() reads everything between the last frame seen and the capture's position, and a
 * column that is still incomplete at the end of a call goes on growing in the next one. Complete
 * columns go to the sweep through add(), which repaints only the surroundings of the cursor. The
 * user default for the grid decides which lines lie behind the bars.
 */
#include "app/analysis/live/QMRTWView.h"

#include "app/analysis/live/QMRealTimeCapture.h"
#include "framework/editor/QMVelmoraController.h"
#include "platform/system/UserDefaults.h"

#include <QPainter>
#include <algorithm>
#include <cmath>

using platform::UserDefaults;

QMRTWView::QMRTWView() { UserDefaults::standard().observe(this, "QMGridStatus", &QMRTWView::followGrid); }

void QMRTWView::setSettings(const QVariantMap &settings) {
    _speed = settings["speed"].toInt();
    // Old columns stand for another length of time, so they can't stay beside new ones. The speed
    // must be at least 1, since advance() and columns() divide by it.
    _peaks.clear();
    arrange();
}

int QMRTWView::columnWidth() const { return int(std::lround(scale())); }

QRect QMRTWView::placeOf(size_t column) const {
    return {int(column) * columnWidth(), 0, columnWidth(), plot().height()};
}

/// Returns the place of the cursor. An edge on both sides makes it visible among the bars.
QRect QMRTWView::cursor() const {
    const QRect place = placeOf(_peaks.next());
    return place.adjusted(0, 0, 2 * place.width(), 0);
}

void QMRTWView::add(Peaks &&peaks) {
    // Marks the cursor's place before and after the step. The first area includes the column that
    // gets the new bar, the second one the column that the cursor newly covers.
    updatePlot(cursor());
    _peaks.add(std::move(peaks));
    updatePlot(cursor());
}

void QMRTWView::advance(const QMRealTimeCapture &capture) {
    if (_peaks.setCount(size_t(std::max(2, plot().width() / columnWidth()))))
        arrange();
    // After a restart, the view begins with the present and ignores what the capture heard before.
    if (_seen < 0)
        _seen = capture.position();
    std::vector<float> samples;
    while (_seen < capture.position()) {
        // At speed 2 a column takes 2205 frames, or 50 ms. If 1000 frames are new, the column
        // still misses 1205 of them after this call.
        if (_missing == 0)
            _missing = 4410 / _speed;
        samples.resize(size_t(std::min(_missing, capture.position() - _seen)));
        for (int side = 0; side < 2; ++side) {
            capture.getSound(_seen, samples, QMRealTimeCapture::Channel(side));
            for (const float sample : samples)
                _growing[size_t(side)] = std::max(_growing[size_t(side)], std::abs(sample));
        }
        _seen += int64_t(samples.size());
        _missing -= int64_t(samples.size());
        if (_missing == 0)
            add(std::exchange(_growing, {}));
    }
}

/// Returns lines for the seconds since the left edge.
std::vector<LiveView::Line> QMRTWView::columns() const {
    // 1200 columns at speed 2 last 60 seconds and get a line every 10 seconds. Without columns,
    // the loop must not run, since it would divide zero by zero.
    const double seconds = double(_peaks.count()) / (10 * _speed);
    std::vector<Line> lines;
    const double step = seconds > 40 ? 10 : seconds > 20 ? 5 : seconds > 8 ? 2 : 1;
    const bool hasLines = UserDefaults::standard().integer("QMGridStatus") == 0;
    for (double second = 0; hasLines && _peaks.count() > 0 && second <= seconds; second += step)
        lines.push_back({second / seconds, tr("%1 s").arg(second)});
    return lines;
}

/// Draws the lanes, with lines between them and at half of full scale.
void QMRTWView::paintGround(QPainter &painter) const {
    const int64_t grid = UserDefaults::standard().integer("QMGridStatus");
    if (grid >= 2)
        return;
    shadeLanes(painter, 2);
    const QColor line = QMVelmoraController::colorForKey("QMShadeColor");
    // The fourth eighth separates the lanes. The odd ones are half of full scale, above and below
    // the middle of each lane.
    for (int eighth = 1; eighth < 8; ++eighth)
        if (eighth == 4 || (grid == 0 && eighth % 2 == 1))
            painter.fillRect(QRectF(0, std::floor(eighth * plot().height() / 8.0), plot().width(), scale()),
                             line);
}

void QMRTWView::paintPlot(QPainter &painter, const QRect &part) {
    const QColor color = QMVelmoraController::colorForKey("QMWaveformColor");
    const double lane = plot().height() / 2.0, tip = 4 * scale();
    for (size_t i = 0; i < _peaks.count(); ++i) {
        const QRectF place = placeOf(i);
        if (!place.intersects(part) || !_peaks[i])
            continue;
        for (size_t side = 0; side < 2; ++side) {
            // Even silence gets a bar, one unit high, so that it differs from columns without
            // data.
            const double half = std::max(0.5, std::min(1.0, double((*_peaks[i])[side])) * lane / 2);
            const QRectF bar(place.x(), (double(side) + 0.5) * lane - half, place.width(), 2 * half);
            painter.fillRect(bar, color);
            if ((*_peaks[i])[side] < 1)
                continue;
            painter.fillRect(QRectF(bar.topLeft(), QSizeF(bar.width(), tip)), Qt::red);
            painter.fillRect(QRectF(bar.x(), bar.bottom() - tip, bar.width(), tip), Qt::red);
        }
    }
    // Clears three columns and then colours the middle one, which leaves an edge on both sides.
    painter.fillRect(cursor(), QMVelmoraController::colorForKey("QMBackgroundColor"));
    painter.fillRect(placeOf(_peaks.next() + 1), QMVelmoraController::colorForKey("QMInsertionColor"));
}
