#include "app/document/QMClipboardCommands.h"
#include "app/document/QMConversionCommands.h"
#include "app/document/QMGoToCommands.h"
#include "app/document/QMMixdownCommands.h"
#include "app/document/QMQualityCommands.h"
#include "app/document/QMRemovalCommands.h"
#include "app/document/QMSoundDocument.h"
#include "app/document/QMTrackActions.h"
#include "app/document/QMTrackCommands.h"
#include "app/shell/Documents.h"
#include "framework/effects/QMBatchActionManager.h"

void loadDocument() {
    Documents::shared().setMaker([] { QMSoundDocument::newDocument(); });
    Documents::shared().addOpener(&QMSoundDocument::openFile);
    QMSoundDocument::addCommands<QMTrackCommands>();
    QMSoundDocument::addCommands<QMClipboardCommands>();
    QMSoundDocument::addCommands<QMRemovalCommands>();
    QMSoundDocument::addCommands<QMConversionCommands>();
    QMSoundDocument::addCommands<QMMixdownCommands>();
    QMSoundDocument::addCommands<QMGoToCommands>();
    QMSoundDocument::addCommands<QMQualityCommands>();
}

/// Registers the steps of batches that work on whole tracks.
void loadTrackActions() {
    using Batches = QMBatchActionManager;
    auto &actions = Batches::sharedInstance();
    actions.registerAction<QMBounceAction>();
    actions.registerAction({.title = QMQualityAction::tr("Sound Quality"),
                            .subActions = {Batches::action<QMMakeMonoAction>(),
                                           Batches::action<QMMakeStereoAction>(),
                                           {},
                                           Batches::action<QMQualityAction>()}});
}
