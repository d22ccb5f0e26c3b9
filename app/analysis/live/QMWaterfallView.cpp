#include "app/analysis/live/QMWaterfallView.h"

#include "app/analysis/live/QMRealTimeCapture.h"
#include "framework/controls/ViewLooks.h"
#include "framework/editor/QMVelmoraController.h"

#include <QPaintEvent>
#include <QPainter>

QMWaterfallView::QMWaterfallView() {
    setToolTip({});
    setRate(QMRealTimeCapture::Rate);
    followColours(this, {"QMInsertionColor", "QMBackgroundColor"});
}

/// Changes the look. Columns that were made with other settings are removed, because they don't match the
/// axis.
void QMWaterfallView::setLook(const SonogramLook &look, int speed) {
    if (!_bands || look.analysis != _look.analysis || speed != _speed) {
        _bands.emplace(look.analysis);
        _samples.resize(size_t(look.analysis.frames()));
        _columns.clear();
        restart();
    }
    _look = look;
    _speed = speed;
    _image = QImage(std::max(1, width()), look.analysis.rows, QImage::Format_RGB32);
    drawColumns({0, int64_t(_columns.count())});
    update();
}

void QMWaterfallView::resizeEvent(QResizeEvent *) {
    if (_columns.setCount(size_t(std::max(2, width()))) && _bands)
        setLook(_look, _speed);
}

/// Analyses new sound. Blocks overlap at least by half, so that no frame is missed.
void QMWaterfallView::advance(const QMRealTimeCapture &capture) {
    const auto length = int64_t(capture.Rate / _speed), block = int64_t(_samples.size());
    if (_seen < 0)
        _seen = _analysed = capture.position();
    for (; _seen + length <= capture.position(); _seen += length) {
        while (_analysed < _seen + length) {
            _analysed = std::min(_analysed + block / 2, _seen + length);
            capture.getSound(_analysed - block, _samples, QMRealTimeCapture::Both);
            _bands->add(_samples.data());
        }
        add(_bands->takeColumn());
    }
}

static constexpr int CursorWidth = 3; ///< including its edges

void QMWaterfallView::add(SonogramColumn &&column) {
    const auto index = int(_columns.next());
    _columns.add(std::move(column));
    drawColumns({index, index + 1});
    update(index - 1, 0, 2 + CursorWidth, height());
    update(0, 0, CursorWidth, height());
}

void QMWaterfallView::drawColumns(const ColumnRange &range) {
    SonogramPicture part;
    part.draw(_look, 1, range, [this](int64_t index) {
        return _columns[size_t(index)] ? &*_columns[size_t(index)] : nullptr;
    });
    QPainter(&_image).drawImage(int(range.first), 0, part.image());
}

void QMWaterfallView::paintEvent(QPaintEvent *event) {
    QPainter painter(this);
    const QRect columns(event->rect().x(), 0, event->rect().width(), _image.height());
    painter.save();
    painter.scale(1, double(height()) / _image.height());
    painter.drawImage(columns, _image, columns);
    painter.restore();
    const QRect cursor(int(_columns.next()), 0, CursorWidth, height());
    painter.fillRect(cursor, QMVelmoraController::colorForKey("QMBackgroundColor"));
    painter.fillRect(cursor.adjusted(1, 0, -1, 0), QMVelmoraController::colorForKey("QMInsertionColor"));
}
