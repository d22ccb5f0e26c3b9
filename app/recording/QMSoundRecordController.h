#pragma once

#include "app/document/QMDocumentCommands.h"
#include "app/document/QMSoundDocument.h"
#include "app/recording/QMSoundRecorder.h"

/// Records from the default input into a sound document: in the place of what is selected in the current
/// track, or into a new track while the others play along. A panel over the document's window shows it.
///
/// What was recorded is never lost: where the document can't take it, it becomes one of its own.
class QMSoundRecordController : public QObject, public QMDocumentCommands {
    Q_OBJECT
public:
    explicit QMSoundRecordController(QMSoundDocument &document);
    ~QMSoundRecordController() override;

    const QMMarkerList &documentMarkers() const { return *_document.markers(); }

    void record();
    void recordToTrack();
    /// Null unless it records, or is about to.
    QMSoundRecorder *recorder() const;

    /// Those of the document that lie before the recording.
    QMMarkerList::Markers markersBefore() const;

    /// Begins, pauses or goes on. In the first second it keeps the recording from beginning by itself.
    void togglePause();
    bool willStart() const; ///< by itself
    void stop();            ///< what was recorded is put into the document
    void cancel();          ///< asks first if something would be lost

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;
    bool isWorking() const override;
    void finishWork(const Document::Answer &finished) override;

Q_SIGNALS:
    void changed(); ///< willStart()

private:
    void recordGeneric(const platform::CommandItem &item);
    void begin(bool intoNewTrack);
    void followPlayThrough(const platform::Notice &);
    void finish(bool keeps);
    void takeEnded(const std::shared_ptr<Take> &take, const std::optional<platform::Error> &error);
    void rescue();
    void clear();

    struct Recorded;
    std::shared_ptr<Recorded> recorded();
    void keep();
    void addTrack(const std::shared_ptr<Recorded> &recorded);
    void putTrack(const QMSoundData &sound, int64_t offset, const Recorded &recorded);
    void showRecorded(const QMTrack &track, QMMarkerList::Markers markers, bool wasEmpty);

    class Recording;
    std::unique_ptr<Recording> _recording; ///< null: it doesn't record
    std::weak_ptr<Recorded> _recorded;     ///< by the last one
};
