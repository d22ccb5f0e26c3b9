#pragma once

#include "framework/dialogs/QMGenericModalController.h"
#include "platform/desktop/Settings.h"

class ArtworkView;
class QMSoundDocument;

/// The sheet with the tags of a document and the facts about its file. It changes only the tags that the user
/// edited, in one undo step.
class QMMetadataController : public QMGenericModalController {
    Q_OBJECT
public:
    static void runMetadata(const std::shared_ptr<QMSoundDocument> &document);

private:
    explicit QMMetadataController(const QMSoundDocument &document);

    void showFacts(const QMSoundDocument &document);
    QVariantMap changes() const;

    const QVariantMap _before;
    platform::DictionarySettings _settings;
    ArtworkView *_artwork;
};
