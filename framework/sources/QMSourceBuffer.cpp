/*
 * A background job moves blocks from the source into a ring, and retrieveData() takes them out on
 * the thread of whoever pulls. start(), stop() and jumpTo() end that job before they touch the
 * source, so that it isn't used from two threads. _reading keeps the ring in place during a pull;
 * a pull that can't lock it returns no frames, but reports that more will come.
 */
#include "framework/sources/QMSourceBuffer.h"

#include "platform/base/Errors.h"

#include <chrono>
#include <thread>

using platform::AudioBlock;
using platform::AudioBuffers;
using platform::FrameRing;
using platform::StreamDescription;

QMSourceBuffer::QMSourceBuffer(const std::shared_ptr<QMAudioSource> &source, int64_t length) :
    QMBasicAudioTransformer(source), _length(length) {}

QMSourceBuffer::~QMSourceBuffer() { QMSourceBuffer::stop(); }

bool QMSourceBuffer::handlesFormat(const StreamDescription &format) const {
    return source()->handlesFormat(format);
}

bool QMSourceBuffer::setFormat(const StreamDescription &format) {
    return !_ring && source()->setFormat(format);
}

void QMSourceBuffer::start() {
    stop();
    source()->start();
    // From 12300 frames on, blocks have 2048 frames, because 12300 / 12 is 1025. Below that, they
    // have 1024.
    _block = AudioBlock(format(), _length / 12 > 1024 ? 2048 : 1024);
    // The ring holds at least one block: a length of 500 gives 1024 frames.
    _ring = std::make_unique<FrameRing>(format(), std::max(_length, _block.frames()));
    startFilling();
}

void QMSourceBuffer::stop() {
    if (!_ring)
        return;
    stopFilling();
    source()->stop();
    const std::lock_guard lock(_reading);
    _ring.reset();
}

void QMSourceBuffer::jumpTo(int64_t position) {
    if (!_ring) {
        source()->jumpTo(position);
        return;
    }
    const bool ended = _ended.exchange(false);
    // Pulls check this before the lock, so they report more to come while the position changes.
    _moving = true;
    stopFilling();
    const std::lock_guard lock(_reading);
    if (ended) {
        source()->stop();
        source()->start();
    }
    source()->jumpTo(position);
    _ring->reopen();
    startFilling();
    _moving = false;
}

/// Returns when the first block is available.
void QMSourceBuffer::startFilling() {
    // This is the position of the next frame to be pulled, not of the frames read ahead.
    _pos = source()->currentPos();
    _ended = false;
    if (!fillBlock())
        return;
    _filled.emplace();
    // The job may use this object, because stop() waits for it, and the destructor calls stop().
    platform::async([this, filled = *_filled] {
        while (fillBlock()) {}
        filled.finish();
    });
}

void QMSourceBuffer::stopFilling() {
    // Closing comes first: otherwise the job could wait forever for room in a full ring.
    _ring->close();
    if (_filled)
        _filled->wait();
    _filled.reset();
}

/// Returns false if the source has ended, or the ring was closed.
bool QMSourceBuffer::fillBlock() {
    using namespace std::chrono_literals;
    try {
        const int64_t frames = source()->retrieveAll(_block.buffers(), _block.frames());
        if (frames > 0)
            return _ring->writeWaiting(_block.buffers(), frames) == frames;
        if (source()->moreToCome()) {
            std::this_thread::sleep_for(5ms);
            return !_ring->isClosed();
        }
        _error = source()->error();
    } catch (const std::exception &exception) {
        _error = platform::errorWithText(QString::fromUtf8(exception.what()));
    }
    // This follows _error, because error() reads that only once _ended is true.
    _ended = true;
    _ring->close();
    return false;
}

bool QMSourceBuffer::retrieveData(const AudioBuffers &buffers, int64_t &frames) {
    const int64_t asked = frames;
    frames = 0;
    std::unique_lock lock(_reading, std::defer_lock);
    _moreToCome = _moving || !lock.try_lock();
    if (_moreToCome || !_ring)
        return false;
    frames = _waitForData ? _ring->readWaiting(buffers, asked) : _ring->read(buffers, asked);
    _pos += frames;
    // Frames left in the ring are still delivered after the source has ended.
    _moreToCome = !_ended || _ring->count() > 0;
    return frames > 0;
}

std::optional<platform::Error> QMSourceBuffer::error() const {
    const std::lock_guard lock(_reading);
    return _ended ? _error : std::nullopt;
}
