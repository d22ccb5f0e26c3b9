#pragma once

#include "app/recording/Take.h"
#include "platform/events/Notifications.h"
#include "platform/system/Session.h"

#include <QCoreApplication>
#include <QObject>

class TakeWriter;

/// Records an input into takes, one after the other. It has no window.
///
/// From startRunning() on, it listens: it measures levels and keeps the last seconds, so that a take can
/// begin before the user asks for it. Takes begin, pause and end exactly at the frame that sounds at the time
/// of the call, however busy the machine is. At the end of a take, its last frames are still being processed;
/// ended() tells when they have arrived.
class QMSoundRecorder : public QObject {
    Q_OBJECT
public:
    static constexpr double MostLead = 5; ///< in seconds

    QMSoundRecorder();
    ~QMSoundRecorder() override; ///< ends the take, which is complete then

    // These settings can't change during a recording, when the functions return false. They don't affect
    // earlier takes.

    /// Sets the input. The settings are passed to the factory of its source.
    bool setInputDevice(const QMDeviceDescription &device, const QVariantMap &settings = {});
    /// Sets the sample rate and the bytes per sample. The number of channels depends on the configuration.
    bool setQuality(const QMSoundQuality &quality);
    bool setConfiguration(int configuration); ///< a QMRecorderSource::Configuration
    /// Returns a stored configuration, or stereo if it isn't a valid one.
    static int knownConfiguration(int configuration) {
        const bool isKnown =
            configuration >= QMRecorderSource::Mono && configuration <= QMRecorderSource::Surround;
        return isKnown ? configuration : QMRecorderSource::Stereo;
    }

    const QMSoundQuality &quality() const { return _quality; }
    int configuration() const { return _configuration; }
    /// The source, for its levels, volumes and problems. Null without an input device.
    const std::shared_ptr<QMRecorderSource> &source() const { return _source; }
    /// Sets whether the input can be heard. The setting also applies to later inputs that support it.
    void setPlayThrough(bool play);

    /// Begins to listen. Returns an error if nothing can be heard at the moment; the recorder then tries
    /// again by itself.
    platform::Result<> startRunning();
    void stopRunning(); ///< also ends the take
    bool isRunning() const { return _isRunning; }

    /// Sets how many seconds a take begins before the call.
    void setDumpLength(double seconds) { _lead = seconds; }

    /// Conditions for beginning and ending a take automatically. Peaks are sample values, with 1 as full
    /// scale.
    struct Conditions {
        float startPeak = 0;  ///< if above 0, the take begins with the first sample above it
        float silentPeak = 0; ///< the highest peak that counts as silence
        double silence = 0;   ///< the seconds of silence after which the take ends; 0 for never
    };
    /// Begins a take. Does nothing unless the recorder is running and not yet recording.
    void startRecording(const Conditions &conditions);
    void startRecording() { startRecording(Conditions()); }
    void togglePause();
    void stopRecording(); ///< also stops waiting for sound

    /// Returns true until the last frame has arrived, and also during a pause.
    bool isRecording() const { return _state >= Recording; }
    bool isEnding() const { return _state == Ending; } ///< the last frames are on their way
    bool isPaused() const { return _isPaused; }
    bool isWaiting() const { return _state == Waiting; } ///< for sound
    /// Returns whether no sound arrives although it should. trouble() then tells why.
    bool isStuck() const;
    /// Returns the current take, or else the last one, or null if there is none yet.
    const std::shared_ptr<Take> &take() const { return _take; }
    /// Returns whether markers can be added to the take, because it is growing or paused.
    bool canMark() const { return isRecording() && _take && !_take->isFinished(); }

    /// Returns the take's length at this moment, for display. Some of the frames may still be on their way.
    int64_t currentLength() const;
    /// Returns the frame of the take that sounds at a time, or nullopt while the take doesn't grow.
    std::optional<int64_t> locationAt(platform::AudioTime time) const;
    /// Returns how many seconds of the take are silent because a busy machine or a missing device lost them.
    /// Rounded to tenths; every gap counts as at least one.
    double lostSeconds() const;
    /// Returns a text for the user that tells why nothing can be heard at the moment, or what was lost. It is
    /// empty if there is no problem.
    QString trouble() const;
    /// Returns the text for a take that has ended with an error.
    static QString textForFailure();

Q_SIGNALS:
    void changed(); ///< the recorder's state or its source
    /// Emitted when all of the take has arrived. The take is null if the recorder had only waited for sound.
    /// An error means that the take ended because the rest couldn't be stored.
    void ended(const std::shared_ptr<Take> &take, const std::optional<platform::Error> &error);

private:
    enum State { Idle, Waiting, Recording, Ending };

    bool change(const std::function<void()> &change);
    platform::Result<> listen();
    void stopListening();
    void setState(State state);
    int64_t frameNow() const;
    void takeBegan(const std::shared_ptr<Take> &take, int64_t lostBefore);
    void takeEnded(const std::shared_ptr<Take> &take, const std::optional<platform::Error> &error);
    void markTitle(const platform::Notice &notice);
    void mark(const QMRecorderSource::Title &title, int64_t otherwise);

    QMSoundQuality _quality = QMSoundQuality::defaultQuality();
    int _configuration = QMRecorderSource::Stereo;
    QMDeviceDescription _device;
    QVariantMap _deviceSettings;
    std::shared_ptr<QMRecorderSource> _source;
    std::optional<QMRecorderSource::Title> _title;      ///< of the sound that is currently heard
    std::optional<QMRecorderSource::Title> _firstTitle; ///< the title at the beginning of the take
    bool _playsThrough = false;
    double _lead = 0;

    bool _isRunning = false;
    std::unique_ptr<TakeWriter> _writer; ///< null while the recorder isn't listening
    State _state = Idle;
    bool _isPaused = false;
    std::shared_ptr<Take> _take;
    std::shared_ptr<Take> _next; ///< the current take, or the one that waits for sound
    Conditions _conditions;      ///< for _next
    int64_t _lostBefore = 0;
    double _lost = 0; ///< lostSeconds() of the last take that has ended
    // Exist during a recording, whatever the input is:
    std::unique_ptr<platform::KeepAwake> _keepAwake;
};
