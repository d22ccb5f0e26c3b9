#include "tests/gallery/Recording.h"

#include "app/recording/QMSoundRecorderDocument.h"
#include "app/shell/Documents.h"
#include "framework/dialogs/VLPreferenceWindowController.h"
#include "tests/gallery/Inputs.h"

QWidget *recorderWithPane(int number) {
    openStudio();
    QMSoundRecorderDocument::recordSoundToFile();
    auto document = std::static_pointer_cast<QMSoundRecorderDocument>(Documents::shared().all().back());
    document->file().setValue("writeRealTime", number == 3);
    document->quality().setValue("configuration", number == 3 ? 8 : 3);
    auto *window = static_cast<VLPreferenceWindowController *>(document->window());
    window->selectPane(window->panes()[size_t(number)]);
    return window;
}
