/// Opening sound documents: empty ones, files, and tracks.

#include "app/document/QMReadingQueue.h"
#include "app/document/QMSoundDocument.h"
#include "app/shell/Documents.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/formats/QMSoundFormatReader.h"
#include "framework/formats/SameSound.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/SampleKeeping.h"
#include "framework/services/QMErrorPresenter.h"
#include "framework/services/QMFileTaskController.h"
#include "framework/services/QMUndoManager.h"
#include "platform/base/Log.h"

#include <QFileInfo>
#include <algorithm>

static QMSoundDocument::WindowMaker &windowMaker() {
    static QMSoundDocument::WindowMaker maker;
    return maker;
}

void QMSoundDocument::setWindowMaker(const WindowMaker &maker) { windowMaker() = maker; }

QWidget *QMSoundDocument::makeWindow() {
    return windowMaker()(std::static_pointer_cast<QMSoundDocument>(shared_from_this()));
}

std::shared_ptr<QMSoundDocument> QMSoundDocument::make() {
    // The last owner may be an edit, which ends on a worker, but notices reach the document on this thread.
    const std::shared_ptr<QMSoundDocument> document(
        new QMSoundDocument(Construction()),
        [](const QMSoundDocument *last) { platform::inMainAsync([last] { delete last; }); });
    Documents::shared().add(document);
    return document;
}

bool QMSoundDocument::isOpen() const {
    return std::ranges::find(Documents::shared().all(), shared_from_this()) !=
           Documents::shared().all().end();
}

/// Makes the samples safe from other programs, which could change or delete the file that they are in.
void QMSoundDocument::keepSamplesOf(const Tracks &tracks) {
    std::vector<QMSoundData> sounds;
    for (const auto &track : tracks)
        sounds.push_back(track->sound()->data());
    keepSamples(sounds, [document = weak_from_this()](const QString &why) {
        if (const auto open = document.lock())
            QMErrorPresenter::showMessage(
                tr("'%1' can't be copied to a temporary file.").arg(open->displayName()),
                tr("%1\n\nPlease leave the file as it is until you have closed its window.").arg(why),
                open->window());
    });
}

/// Sets the document's first content, none of which can be undone.
void QMSoundDocument::begin(const Tracks &tracks, const QVariantMap &metadata) {
    keepSamplesOf(tracks);
    _undoManager->setEnabled(false);
    _metadata = metadata;
    _markers->replaceMarkersWith(markersIn(_metadata));
    _metadata.remove(key::Markers);
    for (const auto &track : tracks)
        addTrack(track);
    if (!_metadata.contains(key::BitDepth))
        _metadata[key::BitDepth] = bits();
    _firstMetadata = _metadata;
    _undoManager->setEnabled(true);
    _undoManager->clear();
    setSaved(state());
    _onDisk.file = file();
    _onDisk.contentNumber = contentNumber();
    _onDisk.encoding = encoding();
    _ready = true;
    if (windowMaker())
        showWindow();
}

std::shared_ptr<QMSoundDocument> QMSoundDocument::newDocument() {
    return newDocument(QMSoundQuality::defaultQuality());
}

std::shared_ptr<QMSoundDocument> QMSoundDocument::newDocument(const QMSoundQuality &quality) {
    const QMSoundQuality floats(quality.rate(), 4, quality.channels());
    const auto document = make();
    document->_createdEmpty = true;
    document->begin({QMTrack::trackForSound(QMSound::soundWithQuality(floats))},
                    {{key::BitDepth, quality.bytes() * 8}});
    return document;
}

std::shared_ptr<QMSoundDocument> QMSoundDocument::documentFromTracks(const Tracks &tracks,
                                                                     const QString &name,
                                                                     const QVariantMap &metadata,
                                                                     const QMMarkerList::Markers &markers) {
    const auto document = make();
    document->setName(name);
    QVariantMap all = metadata;
    if (!markers.empty())
        setMarkers(all, markers);
    document->begin(tracks, all);
    document->noteChange();
    return document;
}

std::shared_ptr<QMSoundDocument> QMSoundDocument::documentFromSound(const std::shared_ptr<QMSound> &sound,
                                                                    const QString &name, int bits) {
    const int shown = bits ? bits : sound->quality().bytes() * 8;
    return documentFromTracks({QMTrack::trackForSound(sound)}, name, {{key::BitDepth, shown}});
}

void QMSoundDocument::documentFromSource(const std::shared_ptr<QMAudioSource> &source,
                                         const QMSoundQuality &quality, const QString &name) {
    platform::async([=] {
        const auto task = QMTaskController::taskWithName(tr("Import Sound"));
        const auto sound = QMSound::soundFromSource(source, quality, task.get());
        task->stopTask();
        if (sound)
            platform::inMainAsync([sound = *sound, name] { documentFromSound(sound, name); });
        else
            QMErrorPresenter::presentError(sound.error());
    });
}

std::shared_ptr<QMSoundDocument> QMSoundDocument::documentAtPath(const QString &path, const Tracks &tracks) {
    const auto document = make();
    if (const auto format = QMSoundFormatManager::sharedInstance().formatForFile(path)) {
        document->_format = document->_onDisk.format = format;
        document->_onDisk.isMix = format->mixes(tracks);
    }
    document->setPath(path);
    document->begin(tracks, {});
    return document;
}

std::shared_ptr<QMSoundDocument> QMSoundDocument::openFile(const QString &path) {
    const auto format = QMSoundFormatManager::sharedInstance().formatForFile(path);
    if (!format || !format->properties().canRead)
        return nullptr;
    const auto document = make();
    document->_format = document->_onDisk.format = format;
    document->setPath(path);

    const QString name = QFileInfo(path).fileName();
    const auto task = std::make_shared<QMFileTaskController>(path);
    task->startTaskWithName(tr("Open file '%1'").arg(name));
    task->setTaskName(tr("Import from format: %1").arg(format->localizedFormatName()));
    document->_reading = task;
    const auto end = [document, task](const platform::Job &job) {
        task->stopTask();
        platform::inMainAsync([document, job] {
            if (document->isOpen())
                job();
        });
    };
    const auto read = [=] {
        QVariantMap metadata;
        const auto reader = format->reader();
        const auto tracks = reader->readSoundFromFile(path, metadata, *task);
        if (tracks)
            return end([=, tracks = *tracks, missesParts = reader->missesParts()] {
                document->finishReading(path, tracks, metadata);
                if (missesParts)
                    QMErrorPresenter::showMessage(tr("Parts of this file are missing."),
                                                  tr("'%1' is damaged. Its end may be missing, and gaps in "
                                                     "its sound are silent.")
                                                      .arg(name),
                                                  document->window());
            });
        qCInfo(platform::logger) << "Error opening file:" << tracks.error().text;
        end([document, name, error = tracks.error()] {
            if (!error.isCancelled())
                QMErrorPresenter::showMessage(tr("An error occurred while reading the file."),
                                              name + ": " + error.text);
            document->close();
        });
    };
    QMReadingQueue::shared().add(path, task, read,
                                 [end, document] { end([document] { document->close(); }); });
    return document;
}

std::shared_ptr<QMSoundDocument> QMSoundDocument::openCopy(const QString &path) {
    const auto document = openFile(path);
    if (document)
        document->_isCopy = true; // read by finishReading
    return document;
}

void QMSoundDocument::finishReading(const QString &path, const Tracks &tracks, QVariantMap metadata) {
    metadata[key::FileSize] = QFileInfo(path).size();
    const bool belongsToFile = _format->properties().canWrite && !_isCopy;
    if (!belongsToFile) {
        _format = nullptr;
        setPath({});
        setName(QFileInfo(path).completeBaseName());
    }
    begin(tracks, metadata);
    Documents::shared().closeUntouched();
    if (!belongsToFile)
        noteChange();
    if (_metadata.take(SameSound) != false) // false if the saved document had been edited
        _originalContent = contentNumber();
}
