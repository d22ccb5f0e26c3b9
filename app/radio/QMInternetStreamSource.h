#pragma once

#include "app/radio/StreamBuffer.h"
#include "framework/inputs/QMBufferedRecorderSource.h"
#include "framework/playback/QMStreamer.h"

#include <QCoreApplication>
#include <thread>

class QMInternetStreamer;

/// A radio station. It is played and recorded with a short delay, so that the connection may fail for some
/// seconds. Recordings are complete: after a longer interruption, they continue where the station stopped.
class QMInternetStreamSource : public QMBufferedRecorderSource, private QMStreamerDelegate {
    Q_DECLARE_TR_FUNCTIONS(QMInternetStreamSource)
public:
    QMInternetStreamSource();
    ~QMInternetStreamSource() override;

    /// The code of a problem() that will solve itself, because sound is on its way.
    static constexpr int Waiting = 1;

    /// Sets the station, whose address is the "url" of the description.
    void setDevice(const QMDeviceDescription &description) override;
    std::optional<platform::Error> problem() const override;

    std::optional<int64_t> frameAt(platform::AudioTime time) const override;

    bool canPlayThrough() const override { return true; }

    QString hardwareQuality() const override; ///< such as "Mp3 (128k)"
    const std::shared_ptr<QMInternetStreamer> &streamer() const { return _streamer; }

protected:
    platform::Result<> startPushing() override;
    void stopPushing() override;

private:
    // Called on the station's thread:
    void pushData(QMStreamer &streamer, const platform::AudioBuffers &buffers, int64_t frames) override;
    void pushTitle(QMStreamer &streamer, const QString &title) override;
    void reportError(QMStreamer &streamer, const platform::Error &error) override;
    bool hasRoom() const override;

    void join();
    void leave();

    void setProblem(const std::optional<platform::Error> &problem);
    void tell();

    // Called on the playing thread:
    void play(const std::stop_token &stop);
    bool canSound(double waiting, double needed) const;
    void setHeard(bool isHeard);
    void hear(const StreamBuffer::Turn &turn, platform::AudioTime begin);
    void tellTitle(const Title &told);

    std::shared_ptr<QMInternetStreamer> _streamer;

    std::unique_ptr<StreamBuffer> _buffer;
    bool _hasBegun = false; ///< whether there has been any sound; used only by the station's thread
    std::atomic<bool> _isHeard = false;
    /// The end of the sound during an interruption, after which the next frame follows the last one.
    std::atomic<platform::AudioTime> _end = platform::AudioTime::max();
    mutable std::mutex _mutex; ///< guards _problem
    std::optional<platform::Error> _problem;

    const platform::AudioBlock _block; ///< the frames that are processed at once
    int64_t _position = 0;
    QString _title;        ///< the last one that was told
    std::jthread _playing; ///< runs while the source is listening
};
