#include "app/display/QMScaleView.h"

#include "app/display/Looks.h"
#include "framework/controls/QMSoundUnitManager.h"
#include "framework/editor/QMVelmoraController.h"
#include "platform/system/UserDefaults.h"

#include <QMouseEvent>
#include <QPainter>
#include <algorithm>
#include <cmath>

static constexpr int HeadWidth = 9; // points

QMScaleView::QMScaleView(QWidget *parent) : QMShadedScrollableView(parent) {
    setAccessibleName(tr("Time ruler"));
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Fixed);
    followColours(this, {"QMSelectionColor", "QMInsertionColor", "QMPlaybackColor"});
    for (const char *key : {"QMDisplayFormat", "QMDisplayUnit", "QMDefaultRythm"})
        platform::UserDefaults::standard().observe(this, key, &QMScaleView::unitChanged);
}

QSize QMScaleView::sizeHint() const { return {400, QFontMetrics(labelFont(*this)).height() + 10}; }

void QMScaleView::setBeats(float beats) {
    _beats = beats;
    update();
}

void QMScaleView::setSelection(const QMSoundSelection &selection) {
    if (selection == _selection)
        return;
    _selection = selection;
    update();
}

void QMScaleView::setDisplaySelection(bool displayed) {
    _displaySelection = displayed;
    update();
}

void QMScaleView::setPlayHead(std::optional<int64_t> position) {
    if (position == _playHead)
        return;
    updatePlayHead();
    _playHead = position;
    updatePlayHead();
}

/// Repaints only the play head, because it moves all the time during playback.
void QMScaleView::updatePlayHead() {
    if (!_playHead)
        return;
    const double x = columnAt(double(*_playHead));
    if (x > -HeadWidth && x < width() + HeadWidth)
        update(int(x) - HeadWidth, 0, 2 * HeadWidth, height());
}

void QMScaleView::paintEvent(QPaintEvent *event) {
    QMShadedScrollableView::paintEvent(event);
    QPainter painter(this);
    if (_displaySelection) {
        const double start = columnAt(double(_selection.start())), end = columnAt(double(_selection.end()));
        const QString colour = _selection.isEmpty() ? "QMInsertionColor" : "QMSelectionColor";
        const QRectF band = QRectF(start, 0, std::max(1.0, end - start), height());
        painter.fillRect(band & QRectF(rect()), QMVelmoraController::colorForKey(colour));
    }

    const double rate = this->rate();
    const auto [spacing, subdivisions] =
        QMSoundUnitManager::scaleSpacings(200 * zoomLevel(), rate, double(_beats));
    drawTicks(painter, event->rect(), spacing, subdivisions, [&, spacing = spacing](double position) {
        return QMSoundUnitManager::labelForTick(position, spacing, rate, double(_beats));
    });

    if (!_playHead)
        return;
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QMVelmoraController::colorForKey("QMPlaybackColor"));
    const double middle = columnAt(double(*_playHead)) + 0.5, top = height() - 7;
    const QPointF corners[] = {
        {middle - HeadWidth / 2.0, top}, {middle + HeadWidth / 2.0, top}, {middle, double(height())}};
    painter.drawConvexPolygon(corners, 3);
}

void QMScaleView::mousePressEvent(QMouseEvent *event) { mouseMoveEvent(event); }

void QMScaleView::mouseMoveEvent(QMouseEvent *event) {
    if (!(event->buttons() & Qt::LeftButton))
        return;
    const double middle = event->position().x() + 0.5; // the middle of the column under the pointer
    Q_EMIT playHeadMoved(std::max<int64_t>(0, std::llround(screenToPos(middle))));
}

#include "moc_QMScaleView.cpp"
