#include "app/recording/GrowingWaveform.h"

#include "app/display/Looks.h"
#include "app/display/WavePicture.h"
#include "app/recording/QMSoundRecorder.h"
#include "framework/controls/ViewLooks.h"
#include "framework/editor/QMVelmoraController.h"
#include "platform/desktop/Appearance.h"

#include <QPainter>
#include <cmath>

using namespace std::chrono_literals;

static constexpr int64_t Step = 4 * QMSummary::Factor; ///< frames per pixel

GrowingWaveform::GrowingWaveform(QWidget *parent) : QWidget(parent) {
    setAttribute(Qt::WA_OpaquePaintEvent);
    setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
    followColours(this, {"QMWaveformColor", "QMBackgroundColor"});
    connect(&_timer, &QTimer::timeout, this, &GrowingWaveform::grow);
}

void GrowingWaveform::showEvent(QShowEvent *) { _timer.start(35ms); }

void GrowingWaveform::hideEvent(QHideEvent *) { _timer.stop(); }

int64_t GrowingWaveform::columns() const {
    return _recorder && _recorder->take() ? _recorder->take()->length() / Step : 0;
}

/// Returns the first visible column. The waveform fills the view from the left, and then scrolls with the
/// newest column at the right edge.
int64_t GrowingWaveform::firstColumn() const { return std::max<int64_t>(columns() - width(), 0); }

void GrowingWaveform::grow() {
    const Take *take = _recorder ? _recorder->take().get() : nullptr;
    const Drawn now = {take, columns(), take ? take->markers().size() : 0};
    if (now != std::exchange(_drawn, now))
        update();
}

void GrowingWaveform::paintEvent(QPaintEvent *) {
    QPainter painter(this);
    const QRgb ground =
        over(palette().color(QPalette::Window).rgb(), QMVelmoraController::colorForKey("QMBackgroundColor"));
    painter.fillRect(rect(), ground);
    if (columns() == 0)
        return;

    const double scale = devicePixelRatioF(), step = double(Step) / scale;
    const auto first = std::llround(double(firstColumn()) * scale),
               end = std::llround(double(std::min(columns(), firstColumn() + width())) * scale);
    const WaveColumns wave = WaveColumns::collect(_recorder->take()->data(), 0, step, first - 1, end + 1);
    const std::vector<QRgb> grounds(size_t(end - first), ground),
        waves(size_t(end - first), over(ground, QMVelmoraController::colorForKey("QMWaveformColor")));
    painter.scale(1 / scale, 1 / scale);
    WavePicture::paint(painter, int(std::ceil(height() * scale)), wave,
                       std::vector<WaveColours>(size_t(wave.lanes), {grounds, grounds, waves}), {1, scale});
    painter.resetTransform();
    paintMarkers(painter);
}

/// Draws the markers. Names that would overlap are put in two rows.
void GrowingWaveform::paintMarkers(QPainter &painter) const {
    painter.setFont(labelFont(*this));
    const QFontMetrics metrics = painter.fontMetrics();
    int free = std::numeric_limits<int>::min();
    bool isRaised = false;
    for (const QMMarker &marker : _recorder->take()->markers()) {
        const auto x = int(marker.position / Step - firstColumn());
        if (x < -width())
            continue;
        painter.setPen(QMMarker::colorForIndex(marker.colorIndex, platform::Appearance::shared().isDark()));
        painter.drawLine(x, 0, x, height());
        isRaised = x < free && !isRaised;
        free = x + 8 + metrics.horizontalAdvance(marker.name);
        painter.drawText(x + 4, height() - metrics.descent() - 2 - (isRaised ? metrics.height() : 0),
                         marker.name);
    }
}

#include "moc_GrowingWaveform.cpp"
