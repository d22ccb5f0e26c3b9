#include "framework/inputs/QMLocalStreamSource.h"

#include "framework/editor/QMVelmoraController.h"
#include "framework/inputs/QMLocalStreamer.h"
#include "framework/inputs/QMSoundSourceFactory.h"

#include <QCoreApplication>

using platform::AudioBuffers;
using platform::AudioTurn;

/// Pushes have no more frames than a turn, and no configuration more channels.
QMLocalStreamSource::QMLocalStreamSource() :
    _silence(std::make_shared<QMLocalStreamer>(QString())),
    _streamer(_silence),
    _mix(platform::StreamDescription::native(0, channelsOf(Surround)), AudioTurn::MostFrames) {
    connect(&_timer, &QTimer::timeout, this, [this] { _streamer->keepTime(); });
}

QMLocalStreamSource::~QMLocalStreamSource() { stopPushing(); }

void QMLocalStreamSource::setDevice(const QMDeviceDescription &description) {
    _device = description;
    setStreamer(QMLocalStreamer::streamerForDevice(description));
    beginAnew();
}

void QMLocalStreamSource::setConfiguration(int configuration) {
    QMBufferedRecorderSource::setConfiguration(configuration);
    _channels = channelsOf(this->configuration());
}

void QMLocalStreamSource::setStreamer(const std::shared_ptr<QMLocalStreamer> &streamer) {
    const auto before = std::exchange(_streamer, streamer ? streamer : _silence);
    if (_timer.isActive() && before != _streamer) {
        before->removeDelegate(this);
        _streamer->addDelegate(this);
    }
}

platform::Result<> QMLocalStreamSource::startPushing() {
    constexpr int BetweenSilences = 20; // ms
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
    const auto begin =
        platform::Devices::shared().now() - std::chrono::duration_cast<platform::AudioTime::duration>(length);
    const int channels = _channels;
    if (channels == 1) {
        const auto *left = buffers.samples<float>(0), *right = buffers.samples<float>(1);
        for (int64_t i = 0; i < frames; ++i)
            _mix.buffers().samples<float>(0)[i] = (left[i] + right[i]) / 2;
    } else {
        _mix.buffers().part(0, 2).copyFrom(buffers, frames * int64_t(sizeof(float)));
    }
    QMBufferedRecorderSource::pushData(
        _mix.buffers().part(0, channels),
        {.frames = frames, .position = _position, .rate = rate, .captured = begin});
    _position += frames;
}

// The current document

QMCurrentStreamSource::QMCurrentStreamSource() {
    platform::Notifications::observe(this, QMVelmoraController::StreamerChanged, nullptr,
                                     &QMCurrentStreamSource::changeStreamer);
    changeStreamer();
}

QMDeviceDescription QMCurrentStreamSource::currentDocument() {
    return {{{"source", QCoreApplication::translate("QMCurrentStreamSource", "Current document")},
             {"id", "currentDoc"}},
            std::make_shared<QMSimpleSoundSourceFactory>(
                [] { return std::make_shared<QMCurrentStreamSource>(); })};
}

void QMCurrentStreamSource::changeStreamer(const platform::Notice &) {
    setStreamer(
        std::dynamic_pointer_cast<QMLocalStreamer>(QMVelmoraController::sharedInstance().currentStreamer()));
}
