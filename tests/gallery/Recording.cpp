#include "tests/gallery/Recording.h"

#include "app/recording/QMSoundRecorderDocument.h"
#include "app/shell/Documents.h"
#include "framework/dialogs/VLPreferenceWindowController.h"
#include "tests/gallery/Inputs.h"
#include "tests/gallery/Waveforms.h"

#include <QElapsedTimer>

QWidget *recordPanel() {
    openStudio();
    QWidget *window = soundWindow();
    platform::perform({.command = "recordSound:"}, Documents::shared().all().back().get());
    QElapsedTimer sliding;
    for (sliding.start(); sliding.elapsed() < 500;)
        QCoreApplication::processEvents(QEventLoop::AllEvents, 20);
    return window;
}

QWidget *recorderWithPane(int number) {
    openStudio();
    QMSoundRecorderDocument::recordSoundToFile();
    auto document = std::static_pointer_cast<QMSoundRecorderDocument>(Documents::shared().all().back());
    document->file().setValue("writeRealTime", number == 3);
    document->quality().setValue("configuration", number == 3 ? 8 : 3);
    document->file().setValue("format", number == 3 ? "Velmora" : "WAVE"); // which tells of the first track
    auto *window = static_cast<VLPreferenceWindowController *>(document->window());
    window->selectPane(window->panes()[size_t(number)]);
    return window;
}
