#include "app/recording/GrowingWaveform.h"
#include "app/recording/InputLevels.h"
#include "app/recording/LengthLabel.h"
#include "app/recording/QMSoundRecordController.h"
#include "app/recording/QMSoundRecorderDocument.h"
#include "app/shell/QMVelmoraApplication.h"
#include "platform/desktop/Forms.h"

namespace {
struct RecordingCommands : platform::CommandTarget {
    const platform::CommandTable &commands() const override {
        static const auto table =
            platform::CommandTable().add("recordSoundToFile:", &RecordingCommands::recordSoundToFile);
        return table;
    }
    void recordSoundToFile() { QMSoundRecorderDocument::recordSoundToFile(); }
};
} // namespace

void loadRecording() {
    static RecordingCommands commands;
    QMVelmoraApplication::sharedInstance().delegate("recordSoundToFile:", &commands);
    QMSoundDocument::addCommands<QMSoundRecordController>();
    platform::addFormClass<GrowingWaveform>("GrowingWaveform");
    platform::addFormClass<InputLevels>("InputLevels");
    platform::addFormClass<LengthLabel>("LengthLabel");
}
