#pragma once

#include "app/recording/QMSoundDumper.h"
#include "app/recording/QMSoundRecorder.h"
#include "app/recording/QMTimerController.h"
#include "app/recording/TakeDocuments.h"
#include "app/shell/Document.h"
#include "platform/desktop/Settings.h"

#include <QTimer>

class QMSoundFormat;

/// A recorder that needs no document: it records when it is told to, or by the clock, with the first sound
/// and until silence. What it has recorded can be saved, or opened as a sound.
class QMSoundRecorderDocument : public Document {
    Q_OBJECT
public:
    static void recordSoundToFile(); ///< a new one, with its window

    QMSoundRecorderDocument();
    ~QMSoundRecorderDocument() override;

    QMSoundRecorder &recorder() { return _recorder; }

    // What its forms show.
    platform::Settings &quality() { return _quality; } ///< "rate", "depth", "configuration"
    platform::Settings &file() { return _file; }       ///< "writeRealTime", "name", "location", "format"
    QMTimerController &timer() { return _timer; }
    std::shared_ptr<const QMSoundFormat> format() const;
    void askForFormatSettings();
    /// What is written while it is recorded. Empty: nothing, or the user has to say where.
    QString livePath() const;
    bool liveFileHoldsTracks() const; ///< No: only the first one
    /// It takes room as the recording grows. Once it can't be written any more it doesn't.
    bool fillsLiveFile() const { return !livePath().isEmpty() && (_dumper || !_recorder.isRecording()); }

    /// As the timer says. While it waits for that, this gives up waiting. Asks first if there is something to
    /// lose.
    void startRecording();
    void stopRecording(); ///< or waiting for its begin
    /// Opens the recording as a sound, once it has come to its end, and closes this.
    void openSound();
    bool hasSound() const { return _hasSound; } ///< one that is complete
    /// The recording has ended, and its file is late. Until it is complete there can't be another one.
    bool isFinishing() const { return _dumper && !_recorder.isRecording(); }
    /// What it waits for before it records, for the user. Empty: it doesn't wait.
    const QString &waitingFor() const { return _waitingFor; }
    void stopWaiting();
    static QString countdown(int64_t seconds);

    bool validate(platform::CommandItem &item) override;
    void close() override;

Q_SIGNALS:
    void changed();

protected:
    QWidget *makeWindow() override;
    Writing writing(const QString &path, SaveKind kind) override;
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
    QVariantMap _metadata; ///< how the format writes
    QMTimerController _timer;

    QString _waitingFor;
    PlannedMoment _start;
    std::optional<PlannedMoment> _stop;
    QTimer _startTimer, _stopTimer;

    std::shared_ptr<Take> _take; ///< what it has recorded, or records
    bool _hasSound = false;
    std::unique_ptr<QMSoundDumper> _dumper; ///< until its file is complete
    struct LiveFile {
        std::shared_ptr<const QMSoundFormat> format;
        bool hasTracks = false; ///< all of them
    };
    LiveFile _live;    ///< what the last one wrote, where that is the document's file
    QString _replaced; ///< the file that it may overwrite
    std::vector<platform::Job> _whenFinished;
};
