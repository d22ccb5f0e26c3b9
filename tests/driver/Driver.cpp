#include "tests/driver/Driver.h"

#include "app/document/QMSoundDocument.h"
#include "app/shell/Documents.h"
#include "framework/services/QMUndoManager.h"
#include "platform/events/Threads.h"
#include "tests/driver/Lines.h"
#include "tests/driver/Units.h"

#include <QCoreApplication>
#include <QElapsedTimer>
#include <algorithm>

/// Native dialogs of the desktop can't be answered from here.
Driver::Driver() { QCoreApplication::setAttribute(Qt::AA_DontUseNativeDialogs); }

QString Driver::answer(const QString &line) {
    QString answer;
    try {
        answer = carryOut(line);
    } catch (const Refusal &refusal) {
        answer = "error " + refusal.text.simplified();
    } catch (const std::exception &exception) {
        answer = QString("error An exception was raised: ") + exception.what();
    }
    _dialogs.give({}); // values that this line didn't use must not affect the next one
    waitForWork();
    followDocuments();
    _errors += answer.startsWith("error");
    return answer;
}

QString Driver::carryOut(const QString &line) {
    Words words(line);
    QElapsedTimer timer;
    timer.start();
    const QString name = words.next("A command");
    const auto known = Lines::all().find(name);
    if (known == Lines::all().end())
        throw Refusal{"There is no command " + name};
    const QString value = known->carryOut(*this, words);
    waitForWork();
    if (name != "time")
        _milliseconds = timer.elapsed();
    if (value.startsWith(' '))
        return value + "\nok";
    return value.isEmpty() ? QString("ok") : "ok " + value;
}

/// Each line is a separate event for the undo manager, and its work is finished before the next line.
void Driver::waitForWork() {
    do {
        QCoreApplication::processEvents();
        // Destroys windows that were closed.
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    } while (_dialogs.answerNext() || platform::waitForBackground(0.02) || waitForUnit() ||
             _dialogs.giveUp());
    if (const auto sound = std::dynamic_pointer_cast<QMSoundDocument>(_document))
        sound->undoManager()->breakGroup();
}

void Driver::followDocuments() {
    const auto &documents = Documents::shared().all();
    if (std::ranges::find(documents, _document) == documents.end())
        _document = documents.empty() ? nullptr : documents.back();
}

void Driver::choose(const std::shared_ptr<Document> &document) { _document = document; }

Document &Driver::anyDocument() const {
    if (!_document)
        throw Refusal{"No document is open"};
    return *_document;
}

QMSoundDocument &Driver::document() const {
    auto *sound = dynamic_cast<QMSoundDocument *>(&anyDocument());
    if (!sound)
        throw Refusal{"The document is no sound"};
    return *sound;
}

QMTrack &Driver::track() const {
    const auto track = document().currentTrack();
    if (!track)
        throw Refusal{"There is no track"};
    return *track;
}
