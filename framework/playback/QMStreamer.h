#pragma once

#include "platform/audio/AudioBuffers.h"
#include "platform/base/Result.h"

#include <QString>
#include <QVariantMap>
#include <mutex>
#include <vector>

class QMStreamer;

/// Hears a stream, on the thread that brings it.
class QMStreamerDelegate {
public:
    virtual ~QMStreamerDelegate() = default;
    virtual void pushData(QMStreamer &streamer, const platform::AudioBuffers &buffers, int64_t frames) = 0;
    /// What is pushed from now on has a title, which may be empty.
    virtual void pushTitle(QMStreamer &, const QString & /*title*/) {}
    /// Nothing comes any more, unless the streamer can mend that.
    virtual void reportError(QMStreamer &, const platform::Error &) {}
    /// No: a stream that can wait does so.
    virtual bool hasRoom() const { return true; }
};

/// Delivers a live stream to whoever listens: a radio station's, or what a document plays. Any thread.
class QMStreamer {
public:
    virtual ~QMStreamer() = default;

    virtual void addDelegate(QMStreamerDelegate *delegate);
    /// Afterwards it hears nothing more. Not for a delegate that is being called.
    virtual void removeDelegate(QMStreamerDelegate *delegate);

    virtual bool startStreaming() { return false; }
    virtual void stopStreaming() {}
    virtual bool isStreaming() const { return false; }
    virtual QString format() const { return {}; } ///< for the user, as is the bit rate
    virtual QString bitrate() const { return {}; }
    virtual void setRate(double) {} ///< wished for; not every stream has a choice

    /// The headers of the server's last answer.
    QVariantMap response() const;
    void setResponse(const QVariantMap &response);

protected:
    template <class F> void tellDelegates(F &&tell) {
        const std::lock_guard lock(_mutex);
        for (QMStreamerDelegate *delegate : _delegates)
            tell(*delegate);
    }

private:
    mutable std::mutex _mutex; ///< guards the response, and the delegates also while they are called
    std::vector<QMStreamerDelegate *> _delegates;
    QVariantMap _response;
};
