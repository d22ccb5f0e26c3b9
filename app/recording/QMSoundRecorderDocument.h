#pragma once

#include "app/recording/QMSoundDumper.h"
#include "app/recording/QMSoundRecorder.h"
#include "app/recording/QMTimerController.h"
#include "app/recording/TakeDocuments.h"
#include "app/shell/Document.h"
#include "platform/desktop/Settings.h"

#include <QTimer>

class QMSoundFormat;

/// A recorder that needs no sound document. It records on demand, by the clock, or from the first sound until
/// silence. The recording can be saved, or opened as a sound.
class QMSoundRecorderDocument : public Document {
    Q_OBJECT
public:
    static void recordSoundToFile(); ///< opens a new recorder with its window

    QMSoundRecorderDocument();
    ~QMSoundRecorderDocument() override;

    QMSoundRecorder &recorder() { return _recorder; }

    // Settings, as its forms show them:
    platform::Settings &quality() { return _quality; } ///< "rate", "depth", "configuration"
    platform::Settings &file() { return _file; }       ///< "writeRealTime", "name", "location", "format"
    QMTimerController &timer() { return _timer; }
    std::shared_ptr<const QMSoundFormat> format() const;
    void askForFormatSettings();
    QString nameWithoutExtension() const;
    /// Returns the path of the file that is written during the recording. It is empty if there is none, or
    /// the user still has to choose it.
    QString livePath() const;
    bool liveFileHoldsTracks() const; ///< otherwise, it has only the first track
    /// Returns whether the recording fills the volume of that file. This is no longer so after writing has
    /// failed.
    bool fillsLiveFile() const { return !livePath().isEmpty() && (_dumper || !_recorder.isRecording()); }

    /// Begins recording as the timer demands, or stops waiting for that. Asks first if an unsaved recording
    /// would be lost.
    void startRecording();
    void stopRecording(); ///< also stops waiting for the beginning
    /// Opens the recording as a sound when it has ended, and closes the recorder.
    void openSound();
    bool hasSound() const { return _hasSound; } ///< whether there is a complete recording
    /// Returns whether the recording has ended but its file isn't complete yet. Until then, no other one can
    /// begin.
    bool isFinishing() const { return _dumper && !_recorder.isRecording(); }
    /// Returns a text for the user that tells what the recorder is waiting for, or an empty text if it isn't
    /// waiting.
    const QString &waitingFor() const { return _waitingFor; }
    void stopWaiting();
    /// Returns a text for the user about when the timer begins and ends a recording. It is empty if the user
    /// does both.
    QString timerText() const;
    /// Returns a text for the user about why the timer has ended the last recording. It is empty if it
    /// hasn't.
    const QString &endedBy() const { return _endedBy; }
    static QString countdown(int64_t seconds);

    bool validate(platform::CommandItem &item) override;
    void close() override;

Q_SIGNALS:
    void changed();

protected:
    QWidget *makeWindow() override;
    Writing prepareToWrite(const QString &path, SaveKind kind) override;
    void saveWhereChosen(SaveKind kind, const Answer &saved) override;
    void finishWork(const Answer &finished) override;

private:
    void takeQuality();
    void takeFormat(const QString &key);
    void followLead(const platform::Notice &);
    void followPlayThrough(const platform::Notice &);
    void askToOverwrite();
    void plan();
    void countDown();
    QString stopText() const;
    void record(float startPeak);
    void followRecorder();
    void begin();
    void startDumper();
    void checkStop();
    void takeEnded(const std::shared_ptr<Take> &take, const std::optional<platform::Error> &error);
    void dumperEnded(const std::optional<platform::Error> &error);
    void finish(bool isWholeInFile);
    void noteIfSaved();
    void whenFinished(const platform::Job &job);
    void tellFinished();
    QVariantMap metadataFor(const QMSoundQuality &quality) const;
    QVariantMap metadata() const;
    TakeFile takeFile() const;
    void openTake();

    QMSoundRecorder _recorder;
    platform::DictionarySettings _quality, _file;
    QVariantMap _metadata; ///< the settings of the format
    QMTimerController _timer;

    QString _waitingFor;
    PlannedMoment _start;
    std::optional<PlannedMoment> _stop;
    bool _isStoppedByUser = false;
    QString _endedBy;
    QTimer _startTimer, _stopTimer;

    std::shared_ptr<Take> _take; ///< the last take, which may still be growing
    bool _hasSound = false;
    std::unique_ptr<QMSoundDumper> _dumper; ///< exists until its file is complete
    struct LiveFile {
        std::shared_ptr<const QMSoundFormat> format;
        bool hasTracks = false; ///< all tracks, not just the first one
    };
    LiveFile _live;    ///< the last live file, if it is the document's file
    QString _replaced; ///< a file that may be replaced
    std::vector<platform::Job> _whenFinished;
};
