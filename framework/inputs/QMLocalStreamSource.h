#pragma once

#include "framework/inputs/QMBufferedRecorderSource.h"
#include "framework/inputs/QMDeviceDescription.h"
#include "framework/playback/QMStreamer.h"
#include "platform/events/Notifications.h"

#include <QObject>
#include <QTimer>

class QMLocalStreamer;

/// Hears what one document plays, and silence when that is closed.
class QMLocalStreamSource : public QObject, public QMBufferedRecorderSource, private QMStreamerDelegate {
public:
    QMLocalStreamSource();
    ~QMLocalStreamSource() override;

    void setDevice(const QMDeviceDescription &description) override;

protected:
    /// Also while it listens: what it has heard so far stays. Null: it hears silence.
    void setStreamer(const std::shared_ptr<QMLocalStreamer> &streamer);

private:
    platform::Result<> startPushing() override;
    void stopPushing() override;
    void pushData(QMStreamer &streamer, const platform::AudioBuffers &buffers, int64_t frames) override;

    const std::shared_ptr<QMLocalStreamer> _silence;
    std::shared_ptr<QMLocalStreamer> _streamer;
    QTimer _timer; ///< runs while it listens

    int64_t _position = 0; ///< the pushing thread's
};

/// Hears whichever document plays, or was the last one that did.
class QMCurrentStreamSource : public QMLocalStreamSource {
public:
    QMCurrentStreamSource();

    /// "Current document", for lists of inputs.
    static QMDeviceDescription currentDocument();

    void setDevice(const QMDeviceDescription &description) override { _device = description; }

private:
    void changeStreamer(const platform::Notice & = {});
};
