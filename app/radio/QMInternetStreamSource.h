#pragma once

#include "app/radio/StreamBuffer.h"
#include "framework/inputs/QMBufferedRecorderSource.h"
#include "framework/playback/QMStreamer.h"

#include <QCoreApplication>
#include <thread>

class QMInternetStreamer;

/// A radio station. It is heard and recorded as time passes, a little after it came, so that a connection may
/// rest for some seconds. What is recorded is complete: after a longer pause it goes on where it was.
class QMInternetStreamSource : public QMBufferedRecorderSource, private QMStreamerDelegate {
    Q_DECLARE_TR_FUNCTIONS(QMInternetStreamSource)
public:
    QMInternetStreamSource();
    ~QMInternetStreamSource() override;

    /// The code of a problem() that will soon be none: its sound is on the way.
    static constexpr int Waiting = 1;

    /// Its "url" is the station's.
    void setDevice(const QMDeviceDescription &description) override;
    std::optional<platform::Error> problem() const override;

    bool canPlayThrough() const override { return true; }

    QString hardwareQuality() const override; ///< "Mp3 (128k)"
    const std::shared_ptr<QMInternetStreamer> &streamer() const { return _streamer; }

protected:
    platform::Result<> startPushing() override;
    void stopPushing() override;

private:
    // The station's thread's.
    void pushData(QMStreamer &streamer, const platform::AudioBuffers &buffers, int64_t frames) override;
    void pushTitle(QMStreamer &streamer, const QString &title) override;
    void reportError(QMStreamer &streamer, const platform::Error &error) override;
    bool hasRoom() const override;

    void join();
    void leave();

    void setProblem(const std::optional<platform::Error> &problem);
    void tell();

    // The playing thread's.
    void play(const std::stop_token &stop);
    bool canSound(double waiting, double needed) const;
    void setHeard(bool isHeard);
    void hear(const StreamBuffer::Turn &turn, platform::AudioTime begin);
    void tellTitle(const QString &title, platform::AudioTime begin);

    std::shared_ptr<QMInternetStreamer> _streamer;

    std::unique_ptr<StreamBuffer> _buffer;
    bool _hasBegun = false; ///< the station's thread's: there was sound
    std::atomic<bool> _isHeard = false;
    mutable std::mutex _mutex; ///< guards the problem
    std::optional<platform::Error> _problem;

    const platform::AudioBlock _block; ///< a turn
    int64_t _position = 0;
    QString _title;
    std::jthread _playing; ///< runs while it listens
};
