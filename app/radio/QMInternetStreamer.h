#pragma once

#include "framework/playback/QMStreamer.h"

#include <atomic>

/// Receives a radio station for all its listeners. A connection that fails or is interrupted is established
/// again as long as somebody listens. Delegates are told why there is no sound in the meantime.
///
/// Call it on the main thread; starting and stopping returns at once. The sound is stereo, in one interleaved
/// buffer. It arrives as fast as the station sends and the delegates have room.
class QMInternetStreamer : public QMStreamer, public std::enable_shared_from_this<QMInternetStreamer> {
public:
    /// Returns the streamer for an address, which all its listeners share.
    static std::shared_ptr<QMInternetStreamer> streamerForURL(const QString &url);
    explicit QMInternetStreamer(const QString &url) : _url(url) {}

    /// Each successful call needs a call of stopStreaming().
    bool startStreaming() override;
    void stopStreaming() override;
    bool isStreaming() const override { return _starts > 0; }

    double rate() const { return _rate; } ///< of the sound that is being received
    /// Return texts like "Mp3" and "128k", or empty ones while these are unknown.
    QString format() const override;
    QString bitrate() const override;

private:
    using Stop = std::shared_ptr<std::atomic<bool>>;
    class Reception;
    void receive(const Stop &stop);

    const QString _url;
    int _starts = 0;
    Stop _stop; ///< tells the current connection to stop
    std::atomic<double> _rate = 0;
    mutable std::mutex _mutex; ///< guards the following texts
    QString _format, _bitrate;
};
