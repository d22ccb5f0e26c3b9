#pragma once

#include "platform/audio/AudioBuffers.h"
#include "platform/base/Result.h"

#include <QString>
#include <QVariantMap>
#include <mutex>
#include <vector>

class QMStreamer;

/// Gets the sound of a stream, on the thread that brings it.
class QMStreamerDelegate {
public:
    virtual ~QMStreamerDelegate() = default;
    virtual void pushData(QMStreamer &streamer, const platform::AudioBuffers &buffers, int64_t frames) = 0;
    /// Called when the following sound has a new title, which may be empty.
    virtual void pushTitle(QMStreamer &, const QString & /*title*/) {}
    /// Called when the stream has stopped, unless the streamer can resume it.
    virtual void reportError(QMStreamer &, const platform::Error &) {}
    /// Return false to make the stream wait, if it can.
    virtual bool hasRoom() const { return true; }
};

/// Delivers a live stream to delegates, such as a radio station or the sound of a document. Thread-safe.
class QMStreamer {
public:
    virtual ~QMStreamer() = default;

    virtual void addDelegate(QMStreamerDelegate *delegate);
    /// The delegate isn't called any more after this returns. Don't call this from inside the delegate.
    virtual void removeDelegate(QMStreamerDelegate *delegate);

    virtual bool startStreaming() { return false; }
    virtual void stopStreaming() {}
    virtual bool isStreaming() const { return false; }
    virtual QString format() const { return {}; } ///< returns a text for the user, like bitrate()
    virtual QString bitrate() const { return {}; }
    virtual void setRate(double) {} ///< asks for a sample rate; not every stream supports this

    /// Returns the headers of the server's last answer.
    QVariantMap response() const;
    void setResponse(const QVariantMap &response);

protected:
    template <class F> void tellDelegates(F &&tell) {
        const std::lock_guard lock(_mutex);
        for (QMStreamerDelegate *delegate : _delegates)
            tell(*delegate);
    }

private:
    mutable std::mutex _mutex; ///< guards _response, and _delegates also while they are called
    std::vector<QMStreamerDelegate *> _delegates;
    QVariantMap _response;
};
