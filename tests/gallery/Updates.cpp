#include "tests/gallery/Updates.h"

#include "app/crashes/QMCrashReporterController.h"
#include "app/updates/UpdateSheet.h"

QWidget *updateProgress() {
    auto *sheet = new UpdateSheet("Downloading update...");
    sheet->progress()("3.2MB / 7.0MB", 0.46);
    sheet->runNonmodal();
    return sheet;
}

QWidget *crashWindow() {
    auto *dialog = new QMCrashReporterController(
        "VelmoraPro",
        "Architecture:   i386_64\nDate/Time:      2026-12-31T23:59:54\n"
        "Process:        VelmoraPro [4711]\nVersion:        3.0\nSignal:         11 at 0x998\n\n"
        "/opt/velmora-pro/lib/libVelmoraInterface.so(+0x1620c0)[0x7f1da8b620c0]\n"
        "/lib/x86_64-linux-gnu/libc.so.6(poll+0x4f)[0x7f1da631a26f]");
    dialog->runNonmodal();
    return dialog;
}
