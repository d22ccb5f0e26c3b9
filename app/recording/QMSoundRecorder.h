#pragma once

#include "app/recording/Take.h"
#include "platform/events/Notifications.h"
#include "platform/system/Session.h"

#include <QCoreApplication>
#include <QObject>

class RecordingSign;
class TakeWriter;

/// Records an input into takes, one after the other. It needs no window.
///
/// From startRunning() on it listens: levels move, and the last seconds are kept, so that a take can begin
/// before one asks for it. A take begins, pauses and ends with the very frame that sounds when it is told to,
/// however busy the machine is; its last frames are on their way then, and ended() says when they are there.
class QMSoundRecorder : public QObject {
    Q_OBJECT
public:
    static constexpr double MostLead = 5; ///< seconds

    QMSoundRecorder();
    ~QMSoundRecorder() override; ///< ends the take, whose holders have all of it then

    // What follows can't change while it records: the answer is no then. It doesn't touch earlier takes.

    /// The settings are for its factory.
    bool setInputDevice(const QMDeviceDescription &device, const QVariantMap &settings = {});
    /// Rate and bytes. How many channels there are is up to the configuration.
    bool setQuality(const QMSoundQuality &quality);
    bool setConfiguration(int configuration); ///< QMRecorderSource::Configuration
    /// One that was stored, or stereo in place of what is none.
    static int knownConfiguration(int configuration) {
        const bool isKnown =
            configuration >= QMRecorderSource::Mono && configuration <= QMRecorderSource::Surround;
        return isKnown ? configuration : QMRecorderSource::Stereo;
    }

    const QMSoundQuality &quality() const { return _quality; }
    int configuration() const { return _configuration; }
    /// For levels, volumes and problems. Null without an input device.
    const std::shared_ptr<QMRecorderSource> &source() const { return _source; }
    /// What the user wants, of this input and of those that follow, as far as they can.
    void setPlayThrough(bool play);

    /// Fails where nothing can be heard now. It records from the moment on when that is possible.
    platform::Result<> startRunning();
    void stopRunning(); ///< ends the take, too
    bool isRunning() const { return _isRunning; }

    /// From so long before it was asked for, a take begins.
    void setDumpLength(double seconds) { _lead = seconds; }

    /// When a take begins and ends by itself. Peaks are samples, with 1 as full scale.
    struct Conditions {
        float startPeak = 0;  ///< above 0: begins with the first sound over it
        float silentPeak = 0; ///< silence is what doesn't exceed this
        double silence = 0;   ///< seconds, after which it ends; 0: it doesn't
    };
    /// Only while it runs, and doesn't record yet.
    void startRecording(const Conditions &conditions);
    void startRecording() { startRecording(Conditions()); }
    void togglePause();
    void stopRecording(); ///< or waiting for sound

    /// Until the last frame is there; also while it is paused.
    bool isRecording() const { return _state >= Recording; }
    bool isPaused() const { return _isPaused; }
    bool isWaiting() const { return _state == Waiting; } ///< for sound
    /// Nothing comes to be recorded, and trouble() says why.
    bool isStuck() const;
    /// The one that is being recorded, or was last. Null: there is none yet.
    const std::shared_ptr<Take> &take() const { return _take; }
    /// That one can get markers: it grows, or is paused.
    bool canMark() const { return isRecording() && _take && !_take->isFinished(); }

    /// Frames up to now, to be shown: some of them are still on their way.
    int64_t currentLength() const;
    /// Which frame of the take sounds at a time. Nothing while it doesn't grow.
    std::optional<int64_t> locationAt(platform::AudioTime time) const;
    /// Seconds of the take that are silent because a busy machine, or a device that was gone, lost them.
    /// In tenths, and the least gap is one.
    double lostSeconds() const;
    /// For the user: why nothing is heard at the moment, or what was lost. Empty: all is well.
    QString trouble() const;
    /// The same for a take that has ended with an error.
    static QString textForFailure();

Q_SIGNALS:
    void changed(); ///< what it does, or its source
    /// All of the take is there; nothing, if it only waited for sound. With an error it has ended by itself:
    /// the rest could not be stored.
    void ended(const std::shared_ptr<Take> &take, const std::optional<platform::Error> &error);
    /// The user wants to see it, from another window.
    void windowWanted();

private:
    enum State { Idle, Waiting, Recording, Ending };

    bool change(const std::function<void()> &change);
    platform::Result<> listen();
    void stopListening();
    void setState(State state);
    int64_t frameNow() const;
    void takeBegan(const std::shared_ptr<Take> &take);
    void takeEnded(const std::shared_ptr<Take> &take, const std::optional<platform::Error> &error);
    void markTitle(const platform::Notice &notice);
    void mark(const QMRecorderSource::Title &title, int64_t otherwise);

    QMSoundQuality _quality = QMSoundQuality::defaultQuality();
    int _configuration = QMRecorderSource::Stereo;
    QMDeviceDescription _device;
    QVariantMap _deviceSettings;
    std::shared_ptr<QMRecorderSource> _source;
    std::optional<QMRecorderSource::Title> _title;      ///< of what is heard
    std::optional<QMRecorderSource::Title> _firstTitle; ///< with which the take begins
    bool _playsThrough = false;
    double _lead = 0;

    bool _isRunning = false;
    std::unique_ptr<TakeWriter> _writer; ///< null: it doesn't listen
    State _state = Idle;
    bool _isPaused = false;
    std::shared_ptr<Take> _take;
    std::shared_ptr<Take> _next; ///< the same, or the one that waits for sound
    Conditions _conditions;      ///< of that one
    int64_t _lostBefore = 0;
    // While it records, whatever kind the input is:
    std::unique_ptr<platform::KeepAwake> _keepAwake;
    std::unique_ptr<RecordingSign> _sign;
};
