/*
 * Passes a document's sound on to delegates, and silence while nothing plays. _end is the time
 * reached so far: push() advances it by the length of the frames, and pushSilence() fills from
 * there to the present. The player's thread and the callers of keepTime() take turns by _mutex.
 * Apart from that, a list of registered streamers serves the choice of inputs, and its changes are
 * announced by a notice.
 */
#include "framework/inputs/QMLocalStreamer.h"

#include "framework/inputs/QMLocalStreamSource.h"
#include "framework/inputs/QMSoundSourceFactory.h"
#include "platform/events/Notifications.h"

#include <QUuid>
#include <algorithm>

using platform::AudioBuffers;

static constexpr int64_t BlockFrames = 1024;

using Streamers = std::vector<std::shared_ptr<QMLocalStreamer>>;

static Streamers &registered() {
    static Streamers streamers;
    return streamers;
}

static void tellOfList() { platform::Notifications::post(QMLocalStreamer::ListChanged, nullptr); }

// The id is new for each streamer and stays when the name changes, so documents with equal names
// remain distinct. The factory's sources aren't tied to this streamer; setDevice() looks it up by
// the id.
QMLocalStreamer::QMLocalStreamer(const QString &name) :
    _device{{{"source", name}, {"id", QUuid::createUuid().toString(QUuid::WithoutBraces)}},
            std::make_shared<QMSimpleSoundSourceFactory>(
                [] { return std::make_shared<QMLocalStreamSource>(); })} {}

void QMLocalStreamer::setName(const QString &name) {
    _device.values["source"] = name;
    tellOfList();
}

void QMLocalStreamer::setRegistered(const std::shared_ptr<QMLocalStreamer> &streamer, bool isWanted) {
    const auto place = std::ranges::find(registered(), streamer);
    // If the list is already as wanted, going on would add a duplicate or erase end().
    if (isWanted == (place != registered().end()))
        return;
    if (isWanted)
        registered().push_back(streamer);
    else
        registered().erase(place);
    tellOfList();
}

std::vector<QMDeviceDescription> QMLocalStreamer::allStreamerDevices() {
    std::vector<QMDeviceDescription> devices;
    for (const auto &streamer : registered())
        devices.push_back(streamer->device());
    return devices;
}

std::shared_ptr<QMLocalStreamer> QMLocalStreamer::streamerForDevice(const QMDeviceDescription &device) {
    const auto found = std::ranges::find(registered(), device.summary(),
                                         [](const auto &streamer) { return streamer->device().summary(); });
    return found == registered().end() ? nullptr : *found;
}

void QMLocalStreamer::addDelegate(QMStreamerDelegate *delegate) {
    // The mutex isn't recursive and is held while delegates are called, so a delegate mustn't add
    // or remove delegates from its pushData().
    const std::lock_guard lock(_mutex);
    // The first delegate starts the clock; otherwise it would get silence for the time when nobody
    // listened.
    if (_delegates++ == 0)
        _end = platform::Devices::shared().now();
    QMStreamer::addDelegate(delegate);
}

void QMLocalStreamer::removeDelegate(QMStreamerDelegate *delegate) {
    const std::lock_guard lock(_mutex);
    --_delegates;
    QMStreamer::removeDelegate(delegate);
}

void QMLocalStreamer::keepTime() {
    const std::lock_guard lock(_mutex);
    if (!_isPushing)
        pushSilence();
}

void QMLocalStreamer::setPlaybackRate(double rate) { _rate = rate; }

void QMLocalStreamer::startPushing() {
    const std::lock_guard lock(_mutex);
    // Fills the time since the last push, so that the sound doesn't begin too early in the stream.
    pushSilence();
    _isPushing = true;
}

void QMLocalStreamer::pushData(const AudioBuffers &buffers, int64_t frames) {
    const std::lock_guard lock(_mutex);
    push(buffers, frames);
}

void QMLocalStreamer::stopPushing() {
    const std::lock_guard lock(_mutex);
    _isPushing = false;
}

/// Pushes silence up to the present time.
void QMLocalStreamer::pushSilence() {
    static const platform::AudioBlock silence(platform::StreamDescription::native(0, 2), BlockFrames);
    const std::chrono::duration<double> due = platform::Devices::shared().now() - _end;
    // 0.05 s at 48000 Hz are 2400 frames, pushed as 1024, 1024 and 352. A fraction of a frame
    // stays due for the next call. If the player has pushed ahead of time, the number is negative
    // and nothing happens.
    for (auto frames = int64_t(due.count() * _rate); _delegates > 0 && frames > 0; frames -= BlockFrames)
        push(silence.buffers(), std::min(frames, BlockFrames));
}

void QMLocalStreamer::push(const AudioBuffers &buffers, int64_t frames) {
    _end += std::chrono::duration_cast<platform::AudioTime::duration>(
        std::chrono::duration<double>(double(frames) / _rate));
    tellDelegates([&](QMStreamerDelegate &delegate) { delegate.pushData(*this, buffers, frames); });
}
