#pragma once

#include "app/document/QMDocumentCommands.h"
#include "app/document/QMSoundDocument.h"
#include "app/recording/QMSoundRecorder.h"

/// Records from the default input into a sound document: in place of the current track's selection, or into a
/// new track while the others play. A panel over the document's window shows the recording.
///
/// A recording never gets lost. If it can't be put into the document, it is opened as a new one.
class QMSoundRecordController : public QObject, public QMDocumentCommands {
    Q_OBJECT
public:
    explicit QMSoundRecordController(QMSoundDocument &document);
    ~QMSoundRecordController() override;

    const QMMarkerList &documentMarkers() const { return *_document.markers(); }

    void record();
    void recordToTrack();
    /// Returns the recorder, or null if no recording is running or being prepared.
    QMSoundRecorder *recorder() const;

    /// Returns the document's markers before the recording.
    QMMarkerList::Markers markersBefore() const;

    /// Begins, pauses or continues the recording. If the recording is about to begin by itself, this stops
    /// that.
    void togglePause();
    bool willStart() const; ///< whether the recording will begin by itself
    void stop();            ///< puts the recording into the document
    void cancel();          ///< asks first if something would be lost

    const platform::CommandTable &commands() const override;
    bool validate(platform::CommandItem &item) override;
    bool isWorking() const override;
    void finishWork(const Document::Answer &finished) override;

Q_SIGNALS:
    void changed(); ///< also emitted when willStart() changes

private:
    void recordGeneric(const platform::CommandItem &item);
    void begin(bool intoNewTrack);
    void followPlayThrough(const platform::Notice &);
    void end(bool keeps);
    void takeEnded(const std::shared_ptr<Take> &take, const std::optional<platform::Error> &error);
    void rescue();
    void clear();

    struct Delivery;
    std::shared_ptr<Delivery> makeDelivery();
    void pasteIntoTrack(const std::shared_ptr<Delivery> &delivery);
    void addAsTrack(const std::shared_ptr<Delivery> &delivery);
    void putTrack(const QMSoundData &sound, int64_t offset, const Delivery &delivery);
    void showPasted(const QMTrack &track, QMMarkerList::Markers markers, bool wasEmpty);

    class Recording;
    std::unique_ptr<Recording> _recording; ///< null without a recording
    std::weak_ptr<Delivery> _delivery;     ///< of the last recording, while it is on its way
};
