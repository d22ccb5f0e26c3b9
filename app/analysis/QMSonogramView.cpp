#include "app/analysis/QMSonogramView.h"

#include "app/analysis/AnalysisTexts.h"
#include "app/analysis/Notes.h"
#include "platform/desktop/FocusFrame.h"

#include <QMouseEvent>
#include <QPainter>
#include <cmath>

QMSonogramView::QMSonogramView(QWidget *parent) : QMScrollableView(parent), _collector([this] { redraw(); }) {
    _look.colors = {qRgb(255, 255, 255), qRgb(0, 0, 0)};
    setAccessibleName(tr("Sonogram"));
    setToolTip(tr("Click to go there in the sound"));
    setAttribute(Qt::WA_OpaquePaintEvent);
    setMouseTracking(true);
    setFocusPolicy(Qt::StrongFocus); // otherwise, a slider would get the window's keys
    setCursor(Qt::CrossCursor);
}

void QMSonogramView::setData(const QMSoundData &data) {
    _data = data;
    setRate(data.quality().rate());
    collect();
}

void QMSonogramView::setLook(const SonogramLook &look) {
    const bool isSameSound = look.analysis == _look.analysis;
    _look = look;
    setFixedHeight(look.analysis.rows);
    if (!isSameSound)
        collect();
    redraw();
    Q_EMIT pointed(); // the pointer may be at another frequency now
}

void QMSonogramView::setColumns(const std::map<int64_t, SonogramColumn> &columns) {
    _data.reset();
    _fixed = columns;
    redraw();
}

ColumnRange QMSonogramView::visibleColumns() const {
    const double step = zoomLevel();
    const auto first = int64_t(std::floor(screenToPos(0) / step + 1e-6));
    return {first, first + width() + 1};
}

void QMSonogramView::collect() {
    if (_data && width() > 1)
        _collector.show({*_data, _look.analysis, zoomLevel()}, visibleColumns());
    redraw();
}

void QMSonogramView::redraw() {
    _isDrawn = false;
    update();
}

void QMSonogramView::viewChanged() { collect(); }
void QMSonogramView::resizeEvent(QResizeEvent *) { collect(); }

void QMSonogramView::paintEvent(QPaintEvent *) {
    const auto column = [this](int64_t index) -> const SonogramColumn * {
        const auto fixed = _fixed.find(index);
        return fixed == _fixed.end() ? _collector.column(index) : &fixed->second;
    };
    if (!std::exchange(_isDrawn, true))
        _picture.draw(_look, zoomLevel(), visibleColumns(), column);
    const QImage &image = _picture.image();
    const QPointF place(posToScreen(double(_picture.first()) * zoomLevel()), 0);
    QPainter painter(this);
    painter.drawImage(QRectF(place, image.size()), image);
    platform::paintFocusFrame(painter, *this, rect());
}

// The pointer

double QMSonogramView::frequencyAt(double y) const {
    const int rows = _look.analysis.rows;
    const double row = std::floor(rows - y); // counted from the lower edge
    if (_look.analysis.rowsPerTone > 0)
        return highestFrequency() * std::exp2((row - rows) / (12 * _look.analysis.rowsPerTone));
    return row * highestFrequency() / rows;
}

QString QMSonogramView::readOut() const {
    if (!_pointer)
        return tr("Frequency: %1").arg("--");
    const double frequency = frequencyAt(*_pointer);
    QString text = tr("%1 Hz").arg(frequencyText(frequency, highestFrequency() / _look.analysis.rows));
    if (nearestNoteFrequency(frequency) > 0)
        text += " (" + noteForFrequency(frequency) + ')';
    return tr("Frequency: %1").arg(text);
}

void QMSonogramView::point(std::optional<double> y) {
    _pointer = y;
    Q_EMIT pointed();
}

/// Shows the frequency under the pointer. The view may be higher than its rows.
void QMSonogramView::mouseMoveEvent(QMouseEvent *event) {
    point(event->position().y() * _look.analysis.rows / height());
}
void QMSonogramView::leaveEvent(QEvent *) { point({}); }

void QMSonogramView::mousePressEvent(QMouseEvent *event) {
    if (event->button() == Qt::LeftButton)
        Q_EMIT clicked(std::llround(screenToPos(event->position().x())));
}

#include "moc_QMSonogramView.cpp"
