#pragma once

#include "framework/sources/QMBasicAudioTransformer.h"
#include "platform/audio/FrameRing.h"
#include "platform/events/Threads.h"

#include <atomic>
#include <mutex>

/// Pulls its source ahead of time, in the background, so that who pulls here need not wait: a device's thread
/// may.
///
/// It may be moved while another thread pulls, which then finds nothing for a moment.
class QMSourceBuffer : public QMBasicAudioTransformer {
public:
    QMSourceBuffer(const std::shared_ptr<QMAudioSource> &source, int64_t length); ///< in frames
    ~QMSourceBuffer() override;

    /// Pulls wait until all is there that they ask for.
    void setWaitForData(bool wait) { _waitForData = wait; }
    /// While it is started: there is no room for more, or no more to come.
    bool isFilled() const { return _ended || _ring->room() < _block.frames(); }

    platform::StreamDescription format() const override { return source()->format(); }
    bool handlesFormat(const platform::StreamDescription &format) const override;
    /// Only while stopped.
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
    bool _moreToCome = false;          ///< after the last pull
    std::atomic<bool> _moving = false; ///< pulls keep away
    std::atomic<int64_t> _pos = 0;

    std::unique_ptr<platform::FrameRing> _ring;  ///< none while stopped
    platform::AudioBlock _block;                 ///< on its way into the ring
    std::atomic<bool> _ended = false;            ///< the source
    std::optional<platform::Error> _error;       ///< why, once it has
    std::optional<platform::Completion> _filled; ///< while the background pulls the source
    /// Held by pulls, which never wait for it, and while the ring is emptied.
    mutable std::mutex _reading;
};
