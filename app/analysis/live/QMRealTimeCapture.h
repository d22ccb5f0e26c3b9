#pragma once

#include "framework/inputs/QMDeviceDescription.h"
#include "platform/audio/Devices.h"

#include <QTimer>
#include <span>

class QMRecorderSource;

/// The last moments of a live input, for those who show it. All who show the same input share a capture, and
/// it listens for as long as there is one. The main thread's.
///
/// Devices hand out sound in lots of up to a fifth of a second. Here it goes on evenly.
class QMRealTimeCapture : public QObject, public std::enable_shared_from_this<QMRealTimeCapture> {
    Q_OBJECT
public:
    static constexpr double Rate = 44100;
    static constexpr int64_t Kept = 1 << 18; ///< frames before position() that can be read

    static std::shared_ptr<QMRealTimeCapture> forInput(const QMDeviceDescription &input);
    ~QMRealTimeCapture() override;

    /// Why nothing has come for a while, for the user. Empty: all is well.
    const QString &problem() const { return _problem; }

    bool canPlayThrough() const;
    bool playThrough() const;
    void setPlayThrough(bool play);

    /// How many frames have been heard by now.
    int64_t position() const { return _position; }

    enum Channel { Left, Right, Both }; ///< both: their mean
    /// Fills the samples from that frame on. Before the first one there was silence.
    void getSound(int64_t from, std::span<float> samples, Channel channel) const;

Q_SIGNALS:
    /// Position has changed, by no more than a second: who looks at each frame needs to keep none.
    void advanced();
    void playThroughChanged();
    void problemChanged();

private:
    explicit QMRealTimeCapture(const QMDeviceDescription &input);
    void follow();
    int64_t pull();
    void advance(double seconds);
    void lookForProblem();

    const QMDeviceDescription _input;
    const std::shared_ptr<QMRecorderSource> _source;
    const platform::AudioBlock _block; ///< what is pulled at once
    std::array<std::vector<float>, 2> _ring;
    int64_t _end = 0; ///< of what was pulled
    int64_t _position = 0;
    platform::AudioTime _time; ///< of the last look
    platform::AudioTime _came; ///< when there was something the last time
    QString _problem;
    QTimer _timer;
};
