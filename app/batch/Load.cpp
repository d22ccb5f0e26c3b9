#include "app/batch/QMBatchProcessorDocument.h"
#include "app/batch/SelectionActions.h"
#include "app/shell/Documents.h"
#include "app/shell/QMVelmoraApplication.h"
#include "framework/effects/QMBatchActionManager.h"

namespace {
struct BatchCommands : platform::CommandTarget {
    const platform::CommandTable &commands() const override {
        static const auto table =
            platform::CommandTable().add("newBatchProcessor:", &BatchCommands::newBatchProcessor);
        return table;
    }
    void newBatchProcessor() { QMBatchProcessorDocument::newBatchProcessor(); }
};
} // namespace

void loadBatch() {
    static BatchCommands commands;
    QMVelmoraApplication::sharedInstance().delegate("newBatchProcessor:", &commands);
    Documents::shared().addOpener(&QMBatchProcessorDocument::openFile, "velbatch");
    QMBatchActionManager &actions = QMBatchActionManager::sharedInstance();
    actions.registerAction<QMCropAction>();
    actions.registerAction<QMDeleteAction>();
    actions.registerAction<QMSelectAllAction>();
    actions.registerAction<QMSetSelectionAction>();
}
