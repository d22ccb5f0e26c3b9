#include "app/recording/TakeDocuments.h"

#include "app/document/QMSoundDocument.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/model/RecordedFile.h"
#include "framework/services/QMUndoManager.h"
#include "platform/base/KeyedArchive.h"

QVariantMap tagsOf(const Take &take, QVariantMap metadata) {
    setMarkers(metadata, take.markers());
    metadata[key::MarkerRate] = take.quality().rate(); // the unit in which markers are counted
    return metadata;
}

void noteSaved(const Take &take) {
    if (const auto files = take.files().lock())
        files->noteSaved();
}

/// Only a save in a changed file counts, because undo may lead back to a state that was saved before the
/// recording. As long as something can be redone, that may be the take, which the file then lacks.
void noteWhenSaved(const Take &take, QMSoundDocument &document) {
    const auto note = [&document, files = take.files(), before = document.file()] {
        const auto recording = files.lock();
        const bool isSaved = document.file() != before && document.isWholeInFile();
        if (recording && isSaved && !document.undoManager()->canRedo())
            recording->noteSaved();
    };
    QObject::connect(&document, &Document::editedChanged, &document, note);
}

static std::shared_ptr<QMSoundDocument> openUnsaved(const Take &take, const QString &name,
                                                    const QVariantMap &metadata) {
    const auto document = QMSoundDocument::documentFromTracks(take.tracks(), name, metadata, take.markers());
    noteWhenSaved(take, *document);
    return document;
}

std::shared_ptr<QMSoundDocument> openTake(const Take &take, const TakeFile &file, const QString &name,
                                          const QVariantMap &metadata) {
    if (file.path.isEmpty())
        return openUnsaved(take, name, metadata);
    const auto document = QMSoundDocument::documentAtPath(file.path, take.tracks());
    QVariantMap all = document->metadata();
    all.insert(metadata);
    document->setMetadata(all);
    document->markers()->addMarkers(take.markers());
    document->undoManager()->clear(); // the document still counts as edited after this
    if (file.missing == TakeFile::Nothing)
        document->setSaved(document->state());
    else if (file.missing == TakeFile::Tracks)
        document->noteChange(); // makes the next save write the sound as well
    noteWhenSaved(take, *document);
    return document;
}
