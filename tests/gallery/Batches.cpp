/*
 * Opens the windows for batch processing, for its warnings and for joining files, filled with
 * examples. batchWindow() builds a processor, adds its document to the shared documents and turns
 * to the tab asked for. The calls that open the warnings and the join window give no window back
 * here, so windowWith() finds them by a widget they hold.
 */
#include "tests/gallery/Batches.h"

#include "app/batch/BatchReport.h"
#include "app/batch/BatchWarnings.h"
#include "app/batch/QMBatchProcessorDocument.h"
#include "app/batch/SelectionActions.h"
#include "app/effects/QMNormalizeAction.h"
#include "app/joining/FileListView.h"
#include "app/joining/QMJoinFilesController.h"
#include "app/shell/Documents.h"

#include <QApplication>
#include <QTabWidget>
#include <QTextEdit>

/// The visible one that holds such a widget.
template <class Widget> static QWidget *windowWith() {
    // topLevelWidgets() lists hidden windows too, so a window that was closed but not deleted may
    // still be among them.
    for (QWidget *window : QApplication::topLevelWidgets())
        if (window->isVisible() && window->findChild<Widget *>())
            return window;
    return nullptr;
}

static QWidget *batchWindow(int tab) {
    QMBatchProcessor processor;
    const auto selection = std::make_shared<QMSetSelectionAction>();
    selection->set(10, QMSetSelectionAction::Start);
    processor.actions = {selection, std::make_shared<QMCropAction>(), std::make_shared<QMNormalizeAction>()};
    processor.doChangeName = tab > 0; // the first pane tells what then becomes of the originals
    processor.newName = "%artist - %title";
    processor.metadata = {{"QMAlbum", "Concert in the town hall"}, {"QMTitle", "%title (Live)"}};
    const auto document = std::make_shared<QMBatchProcessorDocument>(processor);
    document->setName("Podcast");
    // The window is used after the local pointer is gone, so the shared documents have to hold the
    // document.
    Documents::shared().add(document);
    document->showWindow();
    document->window()->findChild<QTabWidget *>()->setCurrentIndex(tab);
    return document->window();
}

QWidget *batchActions() { return batchWindow(0); }
QWidget *batchFiles() { return batchWindow(1); }
QWidget *batchInformation() { return batchWindow(2); }

QWidget *batchWarnings() {
    // A note, a warning and a failure, so that each of these kinds shows up in one window.
    BatchReport report;
    report.note("Files like 'Radio play' cannot be written. Another format was used.");
    report.warn("'01 Opening.wav' was already in 'Concert'. The old file is in the trash.");
    report.failOf("02 First Speaker.flac", "There is no room left on the disk.");
    showWarnings(report, nullptr);
    return windowWith<QTextEdit>();
}

static QWidget *joinWindow(const QStringList &names) {
    QMJoinFilesController::joinFiles();
    QWidget *window = windowWith<FileListView>();
    // An item made with a list as its parent adds itself at the end and belongs to the list, so no
    // pointer is kept here. Without names the list stays as it opened.
    for (const QString &name : names)
        new QListWidgetItem(QIcon::fromTheme("audio-x-generic"), name, window->findChild<FileListView *>());
    return window;
}

QWidget *joinFiles() { return joinWindow({"01 Opening.wav", "02 First Speaker.flac", "03 Questions.mp3"}); }
QWidget *noFilesToJoin() { return joinWindow({}); }
