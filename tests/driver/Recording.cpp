#include "app/recording/QMSoundRecorderDocument.h"
#include "app/shell/Documents.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "tests/app/recording/RecordController.h"
#include "tests/driver/Driver.h"
#include "tests/driver/Lines.h"
#include "tests/support/ComesTrue.h"

#include <QFileInfo>

template <class Condition> static void waitUntil(const Condition &condition, qint64 seconds) {
    if (!comesTrue(condition, double(seconds)))
        throw Refusal{"Nothing more is recorded"};
}

static bool isAsLongAs(const QMSoundRecorder &recorder, qint64 seconds) {
    return double(recorder.currentLength()) >= double(seconds) * recorder.quality().rate();
}

static QString intoDocument(Driver &driver, const QString &command, qint64 seconds) {
    QMSoundDocument &document = driver.document();
    if (platform::perform({.command = command}, &document) != platform::CommandState::Enabled)
        throw Refusal{command + " is disabled"};
    QMSoundRecordController &controller = recordControllerOf(document);
    if (controller.willStart())
        controller.togglePause();
    controller.togglePause();
    const auto ended = qScopeGuard([&] { controller.stop(); });
    // A recording also ends by itself when the disk is full.
    const auto hasEnded = [&] { return !controller.recorder(); };
    waitUntil([&] { return hasEnded() || isAsLongAs(*controller.recorder(), seconds); }, seconds + 10);
    controller.stop();
    waitUntil(hasEnded, 60);
    return {};
}

static QString intoFile(const QString &path, qint64 seconds) {
    const QFileInfo file(path);
    const auto format = QMSoundFormatManager::sharedInstance().formatForExtension(file.suffix().toLower());
    if (!format || !format->properties().canWrite)
        throw Refusal{"There is no such format"};
    QFile::remove(path);
    const auto document = std::make_shared<QMSoundRecorderDocument>();
    Documents::shared().add(document);
    const auto ended = qScopeGuard([&] { document->close(); });
    const std::pair<const char *, QVariant> settings[] = {{"writeRealTime", true},
                                                          {"format", format->formatName()},
                                                          {"location", file.absolutePath()},
                                                          {"name", file.fileName()}};
    for (const auto &[key, value] : settings)
        document->file().setValue(key, value);
    document->startRecording();
    waitUntil([&] { return document->hasSound() || isAsLongAs(document->recorder(), seconds); },
              seconds + 10);
    document->stopRecording();
    waitUntil([&] { return document->hasSound(); }, 600);
    if (document->isEdited())
        throw Refusal{"The file does not hold all of it"};
    return {};
}

static QString record(Driver &driver, Words &words) {
    const qint64 seconds = words.number("Seconds");
    return words.atEnd() ? intoDocument(driver, "recordSound:", seconds)
                         : intoFile(words.next("A file"), seconds);
}

static QString recordTrack(Driver &driver, Words &words) {
    return intoDocument(driver, "recordSoundToTrack:", words.number("Seconds"));
}

static const Lines lines = {
    {"record SECONDS [FILE]", "Records from the default input, into the document or the file.", record},
    {"record-track SECONDS", "Records from the default input into a new track, while the others play.",
     recordTrack},
};
