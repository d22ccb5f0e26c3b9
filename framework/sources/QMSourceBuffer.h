#pragma once

#include "framework/sources/QMBasicAudioTransformer.h"
#include "platform/audio/FrameRing.h"
#include "platform/events/Threads.h"

#include <atomic>
#include <mutex>

/// Reads its source ahead in the background, so that pulling doesn't have to wait: a device's thread may
/// pull.
///
/// Its position can be changed while another thread pulls, which then gets no frames for a moment.
class QMSourceBuffer : public QMBasicAudioTransformer {
public:
    QMSourceBuffer(const std::shared_ptr<QMAudioSource> &source, int64_t length); ///< in frames
    ~QMSourceBuffer() override;

    /// If true, pulls wait until all frames that they ask for are available.
    void setWaitForData(bool wait) { _waitForData = wait; }
    /// Returns true, while started, if the buffer is full or the source has ended.
    bool isFilled() const { return _ended || _ring->room() < _block.frames(); }

    platform::StreamDescription format() const override { return source()->format(); }
    bool handlesFormat(const platform::StreamDescription &format) const override;
    /// Call this only while stopped.
    bool setFormat(const platform::StreamDescription &format) override;

    void start() override;
    void stop() override;
    void jumpTo(int64_t position) override;
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    std::optional<platform::Error> error() const override;
    bool moreToCome() const override { return _moreToCome; }
    int64_t currentPos() const override { return _pos; }

private:
    bool fillBlock();
    void startFilling();
    void stopFilling();

    const int64_t _length;
    bool _waitForData = false;
    bool _moreToCome = false;          ///< the result of the last pull
    std::atomic<bool> _moving = false; ///< pulls return no frames meanwhile
    std::atomic<int64_t> _pos = 0;

    std::unique_ptr<platform::FrameRing> _ring;  ///< null while stopped
    platform::AudioBlock _block;                 ///< frames on their way into the ring
    std::atomic<bool> _ended = false;            ///< the source has ended
    std::optional<platform::Error> _error;       ///< the reason, if the source has ended with an error
    std::optional<platform::Completion> _filled; ///< has a value while the source is read in the background
    /// Locked while frames are pulled, which never waits for it, and while the ring is emptied.
    mutable std::mutex _reading;
};
