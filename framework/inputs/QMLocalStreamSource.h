#pragma once

#include "framework/inputs/QMBufferedRecorderSource.h"
#include "framework/inputs/QMDeviceDescription.h"
#include "framework/playback/QMStreamer.h"
#include "platform/events/Notifications.h"

#include <QObject>
#include <QTimer>

class QMLocalStreamer;

/// Records the sound that one document plays, and silence after the document has been closed.
class QMLocalStreamSource : public QObject, public QMBufferedRecorderSource, private QMStreamerDelegate {
public:
    QMLocalStreamSource();
    ~QMLocalStreamSource() override;

    void setDevice(const QMDeviceDescription &description) override;

protected:
    /// May also be called while sound is recorded, which continues without a break. Null means silence.
    void setStreamer(const std::shared_ptr<QMLocalStreamer> &streamer);

private:
    platform::Result<> startPushing() override;
    void stopPushing() override;
    void pushData(QMStreamer &streamer, const platform::AudioBuffers &buffers, int64_t frames) override;

    const std::shared_ptr<QMLocalStreamer> _silence;
    std::shared_ptr<QMLocalStreamer> _streamer;
    QTimer _timer; ///< runs while sound is being pushed

    int64_t _position = 0; ///< used by the pushing thread
};

/// Records the sound of the document that plays, or played last.
class QMCurrentStreamSource : public QMLocalStreamSource {
public:
    QMCurrentStreamSource();

    /// Returns the entry "Current document" for lists of inputs.
    static QMDeviceDescription currentDocument();

    void setDevice(const QMDeviceDescription &description) override { _device = description; }

private:
    void changeStreamer(const platform::Notice & = {});
};
