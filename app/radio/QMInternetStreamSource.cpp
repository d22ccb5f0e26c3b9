#include "app/radio/QMInternetStreamSource.h"

#include "app/radio/QMInternetStreamer.h"
#include "platform/events/CrashStack.h"
#include "platform/events/Notifications.h"
#include "platform/events/Threads.h"

using namespace std::chrono_literals;
using platform::AudioBuffers;
using platform::AudioTime;
using platform::Devices;
using platform::Error;
using platform::Notifications;
using platform::Result;

static constexpr int64_t TurnFrames = 1024;
static constexpr auto BetweenLooks = 5ms;
static constexpr double Reserve = 0.2; ///< in seconds, for a busy machine
/// The seconds of sound needed to begin, and to continue after an interruption.
static constexpr double NeededFirst = 1, NeededLater = 4;
/// The seconds of sound in the buffer. They increase if the station's clock is faster than that of this
/// machine, and decrease if it is slower. Outside these limits, the speed is changed by this fraction.
static constexpr double LeastWaiting = 1, MostWaiting = 10, Change = 0.001;

QMInternetStreamSource::QMInternetStreamSource() :
    QMBufferedRecorderSource(Reserve),
    _streamer(QMInternetStreamer::streamerForURL({})),
    _buffer(std::make_unique<StreamBuffer>()),
    _block(platform::StreamDescription::native(0, 2), TurnFrames) {}

QMInternetStreamSource::~QMInternetStreamSource() { leave(); }

void QMInternetStreamSource::setDevice(const QMDeviceDescription &description) {
    const bool isJoined = _playing.joinable();
    leave();
    _device = description;
    _streamer = QMInternetStreamer::streamerForURL(description.text("url"));
    beginAnew();
    if (isJoined)
        join();
    tell();
}

Result<> QMInternetStreamSource::startPushing() {
    join();
    return {};
}

void QMInternetStreamSource::stopPushing() { leave(); }

void QMInternetStreamSource::join() {
    _buffer = std::make_unique<StreamBuffer>();
    _hasBegun = false;
    _title.clear();
    setProblem({});
    _streamer->addDelegate(this);
    _streamer->startStreaming();
    _playing = std::jthread([this](const std::stop_token &stop) { play(stop); });
}

void QMInternetStreamSource::leave() {
    if (!_playing.joinable())
        return;
    _streamer->removeDelegate(this);
    _streamer->stopStreaming();
    _playing = {};
    _isHeard = false;
}

std::optional<Error> QMInternetStreamSource::problem() const {
    if (!runningState() || _isHeard)
        return {};
    const bool isOnTheWay = _buffer->seconds() > 0;
    const std::lock_guard lock(_mutex);
    return _problem && !isOnTheWay ? _problem
                                   : Error{"QMInternetStreamSource", Waiting, tr("Waiting for sound.")};
}

std::optional<int64_t> QMInternetStreamSource::frameAt(AudioTime time) const {
    return QMBufferedRecorderSource::frameAt(std::min(time, _end.load()));
}

QString QMInternetStreamSource::hardwareQuality() const {
    const QString format = _streamer->format();
    return format.isEmpty() ? tr("unknown") : QString("%1 (%2)").arg(format, _streamer->bitrate());
}

void QMInternetStreamSource::tell() {
    platform::inMainAsync([source = weak_from_this()] {
        if (const auto alive = source.lock())
            Notifications::post(Changed, alive);
    });
}

// Receiving

void QMInternetStreamSource::pushData(QMStreamer &, const AudioBuffers &buffers, int64_t frames) {
    _hasBegun = true;
    setProblem({});
    _buffer->add(buffers.samples<const float>(0), frames, _streamer->rate());
}

void QMInternetStreamSource::pushTitle(QMStreamer &, const QString &title) { _buffer->addTitle(title); }

void QMInternetStreamSource::reportError(QMStreamer &, const Error &error) {
    setProblem(error);
    if (_hasBegun)
        _buffer->addGap();
    tell();
}

void QMInternetStreamSource::setProblem(const std::optional<Error> &problem) {
    const std::lock_guard lock(_mutex);
    _problem = problem;
}

bool QMInternetStreamSource::hasRoom() const { return _buffer->seconds() < StreamBuffer::Room; }

// Playing

void QMInternetStreamSource::play(const std::stop_token &stop) {
    const platform::CrashStack stack;
    double needed = NeededFirst; // 0 during playback
    AudioTime next;
    for (; !stop.stop_requested(); std::this_thread::sleep_for(BetweenLooks)) {
        const AudioTime now = Devices::shared().now();
        const double waiting = _buffer->seconds();
        if (needed > 0 && canSound(waiting, needed)) {
            needed = 0;
            next = now;
            setHeard(true);
        }
        const double speed = waiting < LeastWaiting ? 1 - Change : waiting > MostWaiting ? 1 + Change : 1;
        while (needed == 0 && next <= now) {
            const StreamBuffer::Turn turn = _buffer->take(_block.buffers(), TurnFrames);
            if (turn.frames == 0) {
                needed = NeededLater;
                _end = next;
                setHeard(false);
                break;
            }
            hear(turn, next);
            next += std::chrono::duration_cast<AudioTime::duration>(
                std::chrono::duration<double>(double(turn.frames) / turn.rate / speed));
        }
    }
}

/// Returns whether there is enough sound for playing. After the station has ended, any amount is enough.
bool QMInternetStreamSource::canSound(double waiting, double needed) const {
    const std::lock_guard lock(_mutex);
    return waiting >= needed || (waiting > 0 && _problem);
}

void QMInternetStreamSource::setHeard(bool isHeard) {
    _isHeard = isHeard;
    tell();
}

void QMInternetStreamSource::hear(const StreamBuffer::Turn &turn, AudioTime begin) {
    pushSides(_block.buffers(),
              {.frames = turn.frames, .position = _position, .rate = turn.rate, .captured = begin});
    _end = AudioTime::max();
    _position += turn.frames;
    // frameAt() already knows these frames.
    if (turn.begin.isAfterGap)
        tellTitle({tr("Connection interrupted"), begin, true});
    if (turn.begin.title && *turn.begin.title != _title)
        tellTitle({*turn.begin.title, begin});
}

void QMInternetStreamSource::tellTitle(const Title &told) {
    _title = told.text;
    platform::inMainAsync([source = weak_from_this(), told] {
        if (const auto alive = source.lock())
            Notifications::post(TitleChanged, alive, QVariant::fromValue(told));
    });
}
