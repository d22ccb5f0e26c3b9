#pragma once

#include "framework/inputs/QMDeviceDescription.h"
#include "platform/audio/Devices.h"

#include <QTimer>
#include <span>

class QMRecorderSource;

/// The latest sound of a live input, for views. All views of the same input share a capture, which listens as
/// long as somebody holds it. Use it on the main thread.
///
/// Devices deliver sound in portions of up to a fifth of a second. The capture makes it flow evenly.
class QMRealTimeCapture : public QObject, public std::enable_shared_from_this<QMRealTimeCapture> {
    Q_OBJECT
public:
    static constexpr double Rate = 44100;
    static constexpr int64_t Kept = 1 << 18; ///< the number of frames before position() that can be read

    static std::shared_ptr<QMRealTimeCapture> forInput(const QMDeviceDescription &input);
    ~QMRealTimeCapture() override;

    /// Returns a text for the user that tells why no sound has arrived for a while, or an empty text if there
    /// is no problem.
    const QString &problem() const { return _problem; }

    bool canPlayThrough() const;
    bool playThrough() const;
    void setPlayThrough(bool play);

    /// Returns the number of frames heard so far.
    int64_t position() const { return _position; }

    enum Channel { Left, Right, Both }; ///< Both is the mean of the two
    /// Copies the samples from a frame on. Those before frame 0 are silent.
    void getSound(int64_t from, std::span<float> samples, Channel channel) const;

Q_SIGNALS:
    /// Emitted when position() has changed, by at most a second. So views that need every frame don't have to
    /// keep any.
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
    const platform::AudioBlock _block; ///< the frames that are pulled at once
    std::array<std::vector<float>, 2> _ring;
    int64_t _end = 0; ///< the end of the frames that were pulled
    int64_t _position = 0;
    platform::AudioTime _time; ///< of the last update
    platform::AudioTime _came; ///< the time at which sound arrived last
    QString _problem;
    QTimer _timer;
};
