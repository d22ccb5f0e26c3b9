#pragma once

#include "framework/playback/QMStreamer.h"

#include <atomic>

/// Receives a radio station, for all who want to hear it. A connection that fails or breaks off is made anew,
/// for as long as somebody listens; delegates hear why nothing comes meanwhile.
///
/// It starts and stops on the main thread, at once. What it pushes is stereo in one buffer, as fast as the
/// station sends and delegates have room.
class QMInternetStreamer : public QMStreamer, public std::enable_shared_from_this<QMInternetStreamer> {
public:
    /// All who hear the same address share one.
    static std::shared_ptr<QMInternetStreamer> streamerForURL(const QString &url);
    explicit QMInternetStreamer(const QString &url) : _url(url) {}

    /// Each start needs a stop.
    bool startStreaming() override;
    void stopStreaming() override;
    bool isStreaming() const override { return _starts > 0; }

    double rate() const { return _rate; } ///< of what is being pushed
    /// "Mp3" and "128k"; empty while it isn't known.
    QString format() const override;
    QString bitrate() const override;

private:
    using Stop = std::shared_ptr<std::atomic<bool>>;
    class Reception;
    void receive(const Stop &stop);

    const QString _url;
    int _starts = 0;
    Stop _stop; ///< of the connection
    std::atomic<double> _rate = 0;
    mutable std::mutex _mutex; ///< guards the texts
    QString _format, _bitrate;
};
