/*
 * Supplies a scrubber with the peaks and the play head of the whole sound, and turns positions
 * from it into frames. When the sound changes or the scrubber is resized, reload asks for new
 * peaks, and showData passes them on once they are collected. The play head is remembered here, so
 * a new scrubber gets it from reload.
 */
#include "app/window/QMScrubberController.h"

#include "app/display/QMViewController.h"
#include "app/window/QMScrubberView.h"

#include <algorithm>
#include <cmath>

QMScrubberController::QMScrubberController(QMViewController &controller, QObject *parent) :
    QObject(parent), _controller(controller) {
    connect(&_sound, &WholeSound::changed, this, &QMScrubberController::reload);
    connect(&_sound, &WholeSound::collected, this, &QMScrubberController::showData);
}

void QMScrubberController::setScrubber(QMScrubberView *scrubber) {
    _scrubber = scrubber;
    connect(scrubber, &QMScrubberView::resized, this, &QMScrubberController::reload);
    connect(scrubber, &QMScrubberView::movedToPosition, this, &QMScrubberController::movedToPosition);
    reload();
}

void QMScrubberController::setPlayHead(std::optional<int64_t> position) {
    _playHead = position;
    showPlayHead();
}

void QMScrubberController::showPlayHead() {
    const double length = double(_sound.length());
    // Frame 500 of 2000 becomes 0.25. An empty sound has no position, because the fraction would
    // divide by zero.
    if (_scrubber)
        _scrubber->setPosition(_playHead && length > 0 ? std::optional(double(*_playHead) / length)
                                                       : std::nullopt);
}

void QMScrubberController::reload() {
    if (!_scrubber)
        return;
    showPlayHead();
    const double pixels = _scrubber->width() * _scrubber->devicePixelRatioF();
    // One column per device pixel: 310 points at a ratio of 2 are 620 columns, and 62000 frames
    // give 100 frames for each.
    _sound.collect(double(std::max<int64_t>(1, _sound.length())) / pixels, int64_t(std::ceil(pixels)));
}

/// Shows in each column the peak of the loudest track.
void QMScrubberController::showData() {
    std::vector<QMPeak> peaks;
    for (const WholeSound::Lane &lane : _sound.lanes()) {
        // Lanes can differ in length, so the result grows to the longest and never shrinks.
        peaks.resize(std::max(peaks.size(), lane.peaks.size()));
        for (size_t column = 0; column < lane.peaks.size(); ++column)
            peaks[column].add(lane.peaks[column]);
    }
    if (_scrubber)
        _scrubber->setData(peaks);
}

void QMScrubberController::movedToPosition(double position) {
    const double frame = std::round(position * double(_sound.length()));
    Q_EMIT playHeadMoved(int64_t(frame));
    _controller.scrollToMiddle(frame);
}

#include "moc_QMScrubberController.cpp"
