#include "tests/driver/Driver.h"

#include "app/document/QMDocumentPlayback.h"
#include "app/document/QMSoundDocument.h"
#include "app/shell/Documents.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/playback/QMMixerPlayer.h"
#include "framework/services/QMUndoManager.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "platform/events/Threads.h"
#include "platform/system/UserDefaults.h"

#include <QAbstractButton>
#include <QApplication>
#include <QEventLoop>
#include <QFileInfo>
#include <QHash>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <QMessageBox>
#include <QTimer>
#include <cxxabi.h>

class Driver::Words {
public:
    explicit Words(const QString &line) : _rest(line.trimmed()) {}

    bool atEnd() const { return _rest.isEmpty(); }

    QString next(const QString &what) {
        if (atEnd())
            throw Refusal{what + " is missing"};
        const bool quoted = _rest.startsWith('"');
        qsizetype end = _rest.indexOf(quoted ? '"' : ' ', 1);
        if (end < 0)
            end = _rest.size();
        const QString word = _rest.mid(quoted, end - quoted);
        _rest = _rest.mid(end + quoted).trimmed();
        return word;
    }

    qint64 number(const QString &what) {
        const QString word = next(what);
        bool valid = false;
        const double number = word.toDouble(&valid);
        if (!valid)
            throw Refusal{what + " is no number: " + word};
        return qint64(number);
    }

    QVariant json() {
        const QJsonDocument read = QJsonDocument::fromJson('[' + std::exchange(_rest, {}).toUtf8() + ']');
        if (read.array().size() != 1)
            throw Refusal{"A JSON value is missing"};
        return read.array().first().toVariant();
    }

private:
    QString _rest;
};

QString Driver::answer(const QString &line) {
    static const QHash<QString, Command> commands = {{"open", &Driver::open},
                                                     {"close", &Driver::close},
                                                     {"new", &Driver::make},
                                                     {"document", &Driver::chooseDocument},
                                                     {"track", &Driver::chooseTrack},
                                                     {"select", &Driver::select},
                                                     {"do", &Driver::perform},
                                                     {"track-set", &Driver::setTrack},
                                                     {"metadata", &Driver::setMetadata},
                                                     {"marker", &Driver::addMarker},
                                                     {"save", &Driver::save},
                                                     {"default", &Driver::setDefault},
                                                     {"print", &Driver::print},
                                                     {"play", &Driver::play},
                                                     {"time", &Driver::time}};
    Words words(line);
    QElapsedTimer timer;
    timer.start();
    try {
        const QString name = words.next("A command");
        const Command command = commands.value(name);
        if (!command)
            throw Refusal{"There is no command " + name};
        const QString value = (this->*command)(words);
        waitForWork();
        if (name != "time")
            _milliseconds = timer.elapsed();
        return value.isEmpty() ? QString("ok") : "ok " + value;
    } catch (const Refusal &refusal) {
        ++_errors;
        return "error " + refusal.text;
    }
}

/// Each command is an event of its own for the undo, and its work is done when the next one comes.
void Driver::waitForWork() {
    do
        QCoreApplication::processEvents();
    while (answerAlert() || platform::waitForBackground());
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete); // windows that were closed
    if (_document)
        _document->undoManager()->breakGroup();
}

/// With its default. No: nothing is asked or told.
bool Driver::answerAlert() {
    auto *alert = qobject_cast<QMessageBox *>(QApplication::activeModalWidget());
    if (!alert)
        return false;
    _told = (alert->text() + ' ' + alert->informativeText()).simplified();
    for (QAbstractButton *button : alert->buttons())
        if (alert->buttonRole(button) == QMessageBox::AcceptRole)
            QMetaObject::invokeMethod(button, &QAbstractButton::click, Qt::QueuedConnection);
    return true;
}

QMSoundDocument &Driver::document() const {
    if (!_document)
        throw Refusal{"No document is open"};
    return *_document;
}

QMTrack &Driver::track() const {
    const auto track = document().currentTrack();
    if (!track)
        throw Refusal{"There is no track"};
    return *track;
}

QString Driver::open(Words &words) {
    const QString path = QFileInfo(words.next("A path")).absoluteFilePath();
    const auto opened = QMSoundDocument::openFile(path);
    if (!opened)
        throw Refusal{"No format knows this file"};
    waitForWork();
    if (!opened->isReady())
        throw Refusal{"The file could not be read"};
    _document = opened;
    return {};
}

QString Driver::close(Words &) {
    document().close();
    const auto &documents = Documents::shared().all();
    _document = documents.empty() ? nullptr : std::dynamic_pointer_cast<QMSoundDocument>(documents.back());
    return {};
}

QString Driver::make(Words &words) {
    const double rate = double(words.number("A rate"));
    const int bytes = int(words.number("A number of bits") / 8);
    _document = QMSoundDocument::newDocument({rate, bytes, int(words.number("A number of channels"))});
    return {};
}

QString Driver::chooseDocument(Words &words) {
    const auto &documents = Documents::shared().all();
    const auto index = size_t(words.number("A number") - 1);
    if (index >= documents.size())
        throw Refusal{"There is no such document"};
    _document = std::dynamic_pointer_cast<QMSoundDocument>(documents[index]);
    return {};
}

QString Driver::chooseTrack(Words &words) {
    const auto index = size_t(words.number("A number") - 1);
    if (index >= document().tracks().size())
        throw Refusal{"There is no such track"};
    document().setCurrentTrack(document().tracks()[index]);
    return {};
}

QString Driver::select(Words &words) {
    const qint64 start = words.number("A start");
    QMSoundSelection selection(start, words.number("An end"));
    if (!words.atEnd()) {
        const QString channel = words.next("A channel");
        if (channel != "left" && channel != "right")
            throw Refusal{"A channel is left or right"};
        selection.setMask(channel == "left" ? 1 : 2);
    }
    track().sound()->setSelection(selection);
    return {};
}

static QString classOf(const platform::CommandTarget &target) {
    char *const name = abi::__cxa_demangle(typeid(target).name(), nullptr, nullptr, nullptr);
    const QString read = name;
    std::free(name);
    return read;
}

QString Driver::perform(Words &words) {
    const QString command = words.next("A command of the menus");
    platform::CommandTarget *first = platform::firstTarget();
    if (_document)
        first = _document->window() ? platform::firstTarget(_document->window()) : _document.get();
    if (!words.atEnd()) {
        const QString wanted = words.next("A class");
        while (first && classOf(*first) != wanted)
            first = first->nextTarget();
    }
    QTimer alerts; // that the command itself waits for
    alerts.callOnTimeout([this] { answerAlert(); });
    alerts.start(10);
    switch (platform::perform({.command = command}, first)) {
    case platform::CommandState::Unknown:
        throw Refusal{"Nobody knows " + command};
    case platform::CommandState::Disabled:
        throw Refusal{command + " is disabled"};
    case platform::CommandState::Enabled:
        return {};
    }
    return {};
}

QString Driver::setTrack(Words &words) {
    const QString key = words.next("A key");
    const QVariant value = words.json();
    if (key == "offset")
        track().changeOffset(value.toLongLong());
    else if (key == "name")
        track().setName(value.toString());
    else if (key == "volume" || key == "mute" || key == "type")
        track().metadata()->setValue(key, value);
    else
        throw Refusal{"A track has no " + key};
    return {};
}

QString Driver::setMetadata(Words &words) {
    const QString key = words.next("A key");
    QVariantMap metadata = document().metadata();
    metadata[key] = words.json();
    document().setUndoMetadata(metadata);
    return {};
}

QString Driver::addMarker(Words &words) {
    QMMarker marker;
    marker.position = words.number("A frame");
    marker.name = words.next("A name");
    document().markers()->addMarker(marker);
    return {};
}

QString Driver::save(Words &words) {
    const QString path = QFileInfo(words.next("A path")).absoluteFilePath();
    const QMSoundFormatManager &formats = QMSoundFormatManager::sharedInstance();
    const auto format = words.atEnd() ? formats.formatForExtension(QFileInfo(path).suffix().toLower())
                                      : formats.formatForName(words.next("A format"));
    if (!format)
        throw Refusal{"There is no such format"};
    _told = "It was not saved";
    std::optional<bool> saved;
    document().saveAs(path, Document::SaveKind::SaveAs, {format}, [&](bool done) { saved = done; });
    waitForWork();
    if (!saved.value_or(false))
        throw Refusal{_told};
    return {};
}

QString Driver::setDefault(Words &words) {
    const QString key = words.next("A key");
    platform::UserDefaults::standard().setValue(key, words.json());
    return {};
}

static QString textOf(const QJsonValue &value) {
    const QByteArray list = QJsonDocument(QJsonArray{value}).toJson(QJsonDocument::Compact);
    return QString::fromUtf8(list.mid(1, list.size() - 2));
}

static QJsonArray markersOf(const QMSoundDocument &document) {
    QJsonArray markers;
    for (const QMMarker &marker : document.markers()->markers())
        markers.push_back(QJsonArray{qint64(marker.position), marker.name, marker.colorIndex});
    return markers;
}

QString Driver::print(Words &words) {
    const QMSoundDocument &document = this->document();
    const auto selection = [this] {
        const QMSoundSelection selected = track().sound()->selection();
        return QJsonArray{qint64(selected.start()), qint64(selected.end())};
    };
    const QHash<QString, std::function<QJsonValue()>> values = {
        {"length", [&] { return qint64(document.length()); }},
        {"rate", [&] { return document.rate(); }},
        {"channels", [&] { return track().sound()->quality().channels(); }},
        {"bits", [&] { return document.bits(); }},
        {"tracks", [&] { return qint64(document.tracks().size()); }},
        {"selection", selection},
        {"position", [&] { return qint64(document.playback().position()); }},
        {"edited", [&] { return document.isEdited(); }},
        {"title", [&] { return document.displayName(); }},
        {"markers", [&] { return markersOf(document); }},
        {"undo", [&] { return document.undoManager()->undoName(); }},
        {"redo", [&] { return document.undoManager()->redoName(); }},
        {"metadata", [&] { return QJsonValue::fromVariant(document.metadata()[words.next("A key")]); }}};
    const QString what = words.next("What to print");
    if (!values.contains(what))
        throw Refusal{"Nothing is known of " + what};
    return textOf(values[what]());
}

QString Driver::play(Words &words) {
    QMDocumentPlayback &playback = document().playback();
    const qint64 frames =
        words.atEnd() ? std::numeric_limits<qint64>::max() : words.number("A number of frames");
    const qint64 start = playback.position();
    QEventLoop playing;
    QObject::connect(&playback.controller(), &QMPlaybackController::playingChanged, &playing, [&] {
        if (!playback.isPlaying())
            playing.quit();
    });
    QObject::connect(&playback.controller(), &QMPlaybackController::playerPosChanged, &playing, [&] {
        if (playback.position() - start >= frames)
            playback.stop();
    });
    playback.play();
    if (!playback.isPlaying())
        throw Refusal{"It could not be played"};
    playing.exec();
    return {};
}

QString Driver::time(Words &) { return QString::number(_milliseconds); }
