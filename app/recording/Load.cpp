#include "app/recording/GrowingWaveform.h"
#include "app/recording/InputLevels.h"
#include "app/recording/LengthLabel.h"
#include "app/recording/QMSoundRecordController.h"
#include "app/recording/QMSoundRecorderDocument.h"
#include "app/recording/planned/SchedulerWindow.h"
#include "app/shell/QMVelmoraApplication.h"
#include "platform/desktop/Forms.h"

namespace {
struct RecordingCommands : platform::CommandTarget {
    const platform::CommandTable &commands() const override {
        static const auto table = platform::CommandTable()
                                      .add("recordSoundToFile:", &RecordingCommands::recordSoundToFile)
                                      .add("scheduler:", &RecordingCommands::showScheduler);
        return table;
    }
    void recordSoundToFile() { QMSoundRecorderDocument::recordSoundToFile(); }
    void showScheduler() { SchedulerWindow::showScheduler(); }
};
} // namespace

void loadRecording() {
    static RecordingCommands commands;
    for (const char *command : {"recordSoundToFile:", "scheduler:"})
        QMVelmoraApplication::sharedInstance().delegate(command, &commands);
    QMSoundDocument::addCommands<QMSoundRecordController>();
    platform::addFormClass<GrowingWaveform>("GrowingWaveform");
    platform::addFormClass<InputLevels>("InputLevels");
    platform::addFormClass<LengthLabel>("LengthLabel");
}
