/*
 * Opens the statistics, spectrum, sonogram and live windows by sending commands, and returns what
 * is then on the screen. The helpers build on each other: a settings dialog needs its document,
 * which spectrum() or sonogram() opens first. perform() and liveWindow() let the event loop run
 * for a while before the result is looked up as the modal dialog, the active window or the last
 * document.
 */
#include "tests/gallery/Analysis.h"

#include "app/analysis/live/LiveInput.h"
#include "app/document/QMSoundDocument.h"
#include "app/shell/Documents.h"
#include "framework/dialogs/QMSettingsDialog.h"
#include "platform/desktop/Commands.h"
#include "tests/gallery/Inputs.h"
#include "tests/gallery/Waveforms.h"
#include "tests/support/Samples.h"

#include <QApplication>
#include <QEventLoop>
#include <QMenu>
#include <QPointer>
#include <QPushButton>
#include <QTimer>

// Unlike a sleep, the nested loop goes on handling timers and painting while the time passes.
static void pass(int milliseconds) {
    QEventLoop loop;
    QTimer::singleShot(milliseconds, &loop, &QEventLoop::quit);
    loop.exec();
}

static void perform(const QString &command, const Document &document) {
    platform::perform({.command = command}, platform::firstTarget(document.window()));
    pass(700);
}

static std::shared_ptr<QMSoundDocument> song() {
    const auto document = QMSoundDocument::documentFromTracks({trackOf(music())}, "Interview");
    document->setSaved(document->state()); // closing asks nothing
    return document;
}

QWidget *statistics() {
    // The temporary song lives to the end of this statement, hence through the 700 ms wait in
    // perform().
    perform("waveformStats:", *song());
    return QApplication::activeModalWidget();
}

QWidget *spectrumDialog() {
    perform("spectrum:", *song());
    return QApplication::activeModalWidget();
}

QWidget *spectrum() {
    // The modal dialog has to be a QMSettingsDialog, as the cast checks nothing. The wait leaves
    // time for the new document to come to the end of the list.
    static_cast<QMSettingsDialog *>(spectrumDialog())->ok();
    pass(700);
    return Documents::shared().all().back()->window();
}

QWidget *spectrumSettings() {
    spectrum();
    perform("settings:", *Documents::shared().all().back());
    return QApplication::activeModalWidget();
}

QWidget *sonogram() {
    perform("sonogram:", *song());
    return Documents::shared().all().back()->window();
}

QWidget *sonogramSettings() {
    sonogram();
    perform("settings:", *Documents::shared().all().back());
    return QApplication::activeModalWidget();
}

QWidget *liveWindow(const char *command) {
    openStudio();
    const QWidgetList windows = QApplication::topLevelWidgets();
    // Deleting one window can take others of the list with it. A QPointer turns null then, while a
    // plain pointer would dangle.
    for (const QPointer<QWidget> &window : QList<QPointer<QWidget>>(windows.begin(), windows.end()))
        if (window && window->findChild<LiveInput *>())
            delete window; // or the next look would find the last one's words
    platform::perform({.command = command});
    // Long enough for about 250 blocks of 10 ms from the studio's microphone.
    pass(2500);
    return QApplication::activeWindow();
}

QWidget *waterfallSettings() {
    QWidget *waterfall = liveWindow("showWaterfall:");
    platform::perform({.command = "settings:"}, platform::firstTarget(waterfall));
    return QApplication::activeModalWidget();
}

QWidget *sonogramPalettes() {
    QMenu *menu = nullptr;
    for (const auto *button : sonogram()->findChildren<QPushButton *>())
        menu = button->menu() ? button->menu() : menu;
    // popup() emits aboutToShow, so entries that are filled in only then are there for the loop.
    menu->popup({});
    for (QAction *action : menu->actions())
        if (action->text().startsWith("Edit"))
            action->trigger();
    menu->close();
    return QApplication::activeModalWidget();
}
