#include "app/recording/TakeDocuments.h"

#include "app/document/QMSoundDocument.h"
#include "framework/services/QMUndoManager.h"
#include "platform/base/KeyedArchive.h"

QVariantMap tagsOf(const Take &take, QVariantMap metadata) {
    metadata["QMMarkerList"] = platform::archivedValue(std::make_shared<QMMarkerList>(take.markers()));
    return metadata;
}

std::shared_ptr<QMSoundDocument> openTake(const Take &take, const QString &path, const QString &name,
                                          const QVariantMap &metadata) {
    if (path.isEmpty())
        return QMSoundDocument::documentFromTracks(take.tracks(), name, metadata, take.markers());
    const auto document = QMSoundDocument::documentAtPath(path, take.tracks());
    QVariantMap all = document->metadata();
    all.insert(metadata);
    document->setMetadata(all);
    document->markers()->addMarkers(take.markers());
    document->undoManager()->clear();
    document->setSaved(document->state());
    return document;
}
