#include "app/repair/QMRepairView.h"

#include "framework/model/QMSound.h"
#include "framework/model/SampleSearch.h"

#include <QPainter>
#include <cmath>

static constexpr float LeastPeak = 0.005F; ///< limits the magnification, so that silence looks flat
static constexpr float Height = 0.97F;     ///< the height of the loudest sample, as a fraction of the view's

QMRepairView::QMRepairView() {
    setFocusPolicy(Qt::NoFocus);
    setPatient(true); // only few samples are visible at a time
}

void QMRepairView::centre(double zoom) {
    if (sound() && !isDragging())
        setZoomLevel(zoom, double(sound()->selection().center()) - zoom * width() / 2);
}

void QMRepairView::soundChanged() {
    QMSoundView::soundChanged();
    fitHeight();
}

void QMRepairView::viewChanged() {
    QMSoundView::viewChanged();
    fitHeight();
}

void QMRepairView::resizeEvent(QResizeEvent *event) {
    QMSoundView::resizeEvent(event);
    centre(zoomLevel());
}

void QMRepairView::mouseReleaseEvent(QMouseEvent *event) {
    QMSoundView::mouseReleaseEvent(event);
    centre(zoomLevel());
}

void QMRepairView::fitHeight() {
    if (!sound())
        return;
    const platform::AudioBlock samples =
        floatSamples(sound()->data(), {int64_t(screenToPos(0)), int64_t(std::ceil(screenToPos(width())))});
    _peak = LeastPeak;
    for (int channel = 0; channel < samples.buffers().count(); channel++)
        for (int64_t i = 0; i < samples.frames(); i++)
            _peak = std::max(_peak, std::abs(samples.buffers().samples<float>(channel)[i]));
    setMagnification(Height / _peak);
}

void QMRepairView::paintOver(QPainter &painter, const QRect &) {
    if (!sound())
        return;
    painter.setPen(palette().color(QPalette::Text));
    const QString level = QString("%1 dB").arg(std::lround(20 * std::log10(_peak)));
    painter.drawText(rect().adjusted(6, 4, -6, -4), Qt::AlignLeft | Qt::AlignTop, level);
}
