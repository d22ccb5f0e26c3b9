#include "app/batch/BatchRun.h"
#include "app/batch/QMBatchProcessor.h"
#include "app/document/QMSoundDocument.h"
#include "app/joining/QMJoinFilesController.h"
#include "framework/services/QMTaskController.h"
#include "platform/events/Threads.h"
#include "platform/system/Files.h"
#include "tests/driver/Driver.h"
#include "tests/driver/Lines.h"

#include <QFileInfo>

static QStringList pathsIn(Words &words) {
    QStringList paths = {QFileInfo(words.next("A path")).absoluteFilePath()};
    while (!words.atEnd())
        paths += QFileInfo(words.next({})).absoluteFilePath();
    return paths;
}

static QString batch(Driver &driver, Words &words) {
    const auto archive = platform::readFile(words.next("A batch document"));
    const auto processor = archive ? QMBatchProcessor::read(*archive) : archive.error();
    if (!processor)
        throw Refusal{processor.error().text};
    BatchReport report;
    platform::async([&, paths = pathsIn(words)] {
        const auto task = QMTaskController::taskWithName("Batch");
        runBatch(*processor, paths, report, *task);
        task->stopTask();
    });
    driver.waitForWork();
    if (report.worst() == BatchReport::Error)
        throw Refusal{report.plainText()};
    return report.lines().empty() ? QString() : ' ' + report.plainText().replace('\n', "\n ");
}

static QString join(Driver &driver, Words &words) {
    driver.dialogs().forgetAlert();
    QMJoinFilesController::join(pathsIn(words));
    driver.waitForWork();
    if (const QString alert = driver.dialogs().lastAlert(); !alert.isEmpty())
        throw Refusal{alert};
    driver.choose(QMSoundDocument::current());
    return {};
}

static const Lines lines = {
    {"batch DOCUMENT PATH...", "Runs a batch document on files and folders, and answers its warnings.",
     batch},
    {"join PATH...", "Joins files to a new document, and chooses it for the next lines.", join},
};
