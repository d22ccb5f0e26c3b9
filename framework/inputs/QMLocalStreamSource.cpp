/*
 * Feeds the recorder base class with the sound of a streamer, as its delegate. A running _timer
 * also means that this object is registered with _streamer; setStreamer() and stopPushing() rely
 * on that. Each tick lets the streamer fill pauses with silence, and pushData() adds times and
 * positions. QMCurrentStreamSource chooses the streamer by following the controller's notices.
 */
#include "framework/inputs/QMLocalStreamSource.h"

#include "framework/editor/QMVelmoraController.h"
#include "framework/inputs/QMLocalStreamer.h"
#include "framework/inputs/QMSoundSourceFactory.h"

#include <QCoreApplication>

using platform::AudioBuffers;

QMLocalStreamSource::QMLocalStreamSource() :
    _silence(std::make_shared<QMLocalStreamer>(QString())), _streamer(_silence) {
    connect(&_timer, &QTimer::timeout, this, [this] { _streamer->keepTime(); });
}

// The streamer calls this object as long as it is a delegate, so it has to be removed before it
// ends.
QMLocalStreamSource::~QMLocalStreamSource() { stopPushing(); }

void QMLocalStreamSource::setDevice(const QMDeviceDescription &description) {
    _device = description;
    setStreamer(QMLocalStreamer::streamerForDevice(description));
    beginAnew();
}

void QMLocalStreamSource::setStreamer(const std::shared_ptr<QMLocalStreamer> &streamer) {
    const auto before = std::exchange(_streamer, streamer ? streamer : _silence);
    if (_timer.isActive() && before != _streamer) {
        // Removal waits for the old streamer's mutex, and thus for a running pushData(). Only then
        // may another streamer push, because _position has no lock of its own.
        before->removeDelegate(this);
        _streamer->addDelegate(this);
    }
}

platform::Result<> QMLocalStreamSource::startPushing() {
    constexpr int BetweenSilences = 20; // in milliseconds
    _streamer->addDelegate(this);
    _timer.start(BetweenSilences);
    return {};
}

void QMLocalStreamSource::stopPushing() {
    if (!_timer.isActive())
        return;
    _timer.stop();
    _streamer->removeDelegate(this);
}

void QMLocalStreamSource::pushData(QMStreamer &streamer, const AudioBuffers &buffers, int64_t frames) {
    const double rate = static_cast<QMLocalStreamer &>(streamer).playbackRate();
    const std::chrono::duration<double> length(double(frames) / rate);
    // The buffers count as ending now: 480 frames at 48000 Hz began 10 ms ago.
    const auto begin =
        platform::Devices::shared().now() - std::chrono::duration_cast<platform::AudioTime::duration>(length);
    pushSides(buffers, {.frames = frames, .position = _position, .rate = rate, .captured = begin});
    _position += frames;
}

// The current document

QMCurrentStreamSource::QMCurrentStreamSource() {
    platform::Notifications::observe(this, QMVelmoraController::StreamerChanged, nullptr,
                                     &QMCurrentStreamSource::changeStreamer);
    // Notices tell only of later changes, so the present streamer is fetched here.
    changeStreamer();
}

QMDeviceDescription QMCurrentStreamSource::currentDocument() {
    return {{{"source", QCoreApplication::translate("QMCurrentStreamSource", "Current document")},
             {"id", "currentDoc"}},
            std::make_shared<QMSimpleSoundSourceFactory>(
                [] { return std::make_shared<QMCurrentStreamSource>(); })};
}

void QMCurrentStreamSource::changeStreamer(const platform::Notice &) {
    // The cast gives null for another kind of streamer, which setStreamer() turns into silence.
    setStreamer(
        std::dynamic_pointer_cast<QMLocalStreamer>(QMVelmoraController::sharedInstance().currentStreamer()));
}
