/*
 * Collects the sound of an input in a ring and releases it to the views at an even pace. A timer
 * calls follow(), which pulls new frames into the ring, moves the position towards their end and
 * checks whether sound still comes. Two counters govern this: `_end` counts the frames pulled, and
 * `_position`, which never passes it, those released. Views react to advanced() and read the ring
 * with getSound().
 */
#include "app/analysis/live/QMRealTimeCapture.h"

#include "framework/inputs/QMRecorderSource.h"
#include "framework/inputs/QMSoundSourceFactory.h"
#include "framework/services/QMErrorPresenter.h"

#include <algorithm>
#include <map>

using platform::Devices;

static constexpr auto BetweenPictures = std::chrono::milliseconds(32);

std::shared_ptr<QMRealTimeCapture> QMRealTimeCapture::forInput(const QMDeviceDescription &input) {
    static std::map<QString, std::weak_ptr<QMRealTimeCapture>> captures;
    // The map holds weak pointers, so it doesn't keep an input open after its last user has gone.
    // Expired entries are removed before `known` refers to one.
    std::erase_if(captures, [](const auto &entry) { return entry.second.expired(); });
    auto &known = captures[input.summary()];
    auto capture = known.lock();
    if (!capture)
        known = capture = std::shared_ptr<QMRealTimeCapture>(new QMRealTimeCapture(input));
    return capture;
}

QMRealTimeCapture::QMRealTimeCapture(const QMDeviceDescription &input) :
    _input(input),
    _source(input.factory->sourceForDescription(input)),
    _block(platform::StreamDescription::native(Rate, 2), int64_t(Rate)),
    _time(Devices::shared().now()),
    _came(_time) {
    _ring.fill(std::vector<float>(Kept));
    _source->setInterRate(Rate);
    _source->setWaits(false);
    (void)_source->startStreaming(); // if this fails, the source keeps trying, and problem() tells why
    _source->start();
    connect(&_timer, &QTimer::timeout, this, &QMRealTimeCapture::follow);
    _timer.setTimerType(Qt::PreciseTimer);
    _timer.start(BetweenPictures);
}

QMRealTimeCapture::~QMRealTimeCapture() {
    _source->stopStreaming();
    _source->stop();
}

bool QMRealTimeCapture::canPlayThrough() const { return _source->canPlayThrough(); }

bool QMRealTimeCapture::playThrough() const { return _source->playThrough(); }

void QMRealTimeCapture::setPlayThrough(bool play) {
    // After a failure the signal is emitted as well, so that listeners can read the state that
    // resulted.
    if (const auto done = _source->setPlayThrough(play); !done) {
        (void)_source->setPlayThrough(false); // switching it off can't fail
        QMErrorPresenter::presentFailure(done);
    }
    Q_EMIT playThroughChanged();
}

/// Takes over new sound. After the main thread was busy, it does so in steps of a second.
void QMRealTimeCapture::follow() {
    const auto now = Devices::shared().now();
    const std::chrono::duration<double> elapsed = now - std::exchange(_time, now);
    // A receiver of advanced() may release the last pointer to this capture. This one keeps it
    // alive until the function ends.
    const auto self = shared_from_this();
    int64_t came = 0;
    // A full block means that more may be waiting. After 2.5 seconds, the rounds pull 44100, 44100
    // and 22050 frames, and the views can read each portion before the next one comes.
    do {
        came = pull();
        advance(elapsed.count());
        if (came > 0)
            _came = now;
    } while (came == _block.frames());
    lookForProblem();
}

/// Checks whether sound has arrived. A device needs a moment after it was opened or moved.
void QMRealTimeCapture::lookForProblem() {
    QString text;
    if (_time - _came > std::chrono::seconds(1)) {
        const auto problem = _source->problem();
        text = problem ? problem->text : tr("No sound comes from “%1”.").arg(_input.text("source"));
    }
    // The timer gets here at every tick, but only a changed text is worth a signal.
    if (text != std::exchange(_problem, text))
        Q_EMIT problemChanged();
}

int64_t QMRealTimeCapture::pull() {
    const int64_t frames = _source->retrieveAll(_block.buffers(), _block.frames());
    // Frames that don't fit before the end of the ring continue at its beginning: of 1000 frames
    // at place 262000, 144 go to the end and 856 to the front.
    const auto place = size_t(_end % Kept), first = size_t(std::min(frames, Kept - int64_t(place)));
    for (int channel = 0; channel < 2; ++channel) {
        const float *samples = _block.buffers().samples<float>(channel);
        std::copy_n(samples, first, &_ring[size_t(channel)][place]);
        std::copy(samples + first, samples + frames, _ring[size_t(channel)].begin());
    }
    _end += frames;
    return frames;
}

/// Moves the position slightly faster than time passes, so that it stays close to the newest sound.
void QMRealTimeCapture::advance(double seconds) {
    constexpr double Speed = 1.02;
    constexpr auto MostBehind = int64_t(0.2 * Rate);
    const int64_t before = _position;
    // In 32 ms the position moves by 1439 frames instead of 1411. It waits at the end if sound is
    // late, and skips ahead if it is more than 8820 frames behind. It never goes back, because
    // `_end` only grows.
    _position = std::clamp(before + int64_t(seconds * Speed * Rate), _end - MostBehind, _end);
    if (_position != before)
        Q_EMIT advanced();
}

void QMRealTimeCapture::getSound(int64_t from, std::span<float> samples, Channel channel) const {
    for (float &sample : samples) {
        // The place is a remainder, so a frame older than the ring would yield newer sound, not
        // silence. It is meaningless for negative frames, which aren't looked up.
        const auto place = size_t(from % Kept);
        if (from++ < 0)
            sample = 0;
        else
            sample = channel == Both ? (_ring[Left][place] + _ring[Right][place]) / 2 : _ring[channel][place];
    }
}

#include "moc_QMRealTimeCapture.cpp"
