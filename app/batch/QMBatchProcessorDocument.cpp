#include "app/batch/QMBatchProcessorDocument.h"

#include "app/batch/BatchRun.h"
#include "app/batch/BatchWarnings.h"
#include "app/batch/QMBatchProcessorController.h"
#include "app/shell/Documents.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/services/QMErrorPresenter.h"
#include "framework/services/QMTaskController.h"
#include "platform/events/Undo.h"
#include "platform/system/Files.h"

#include <QFileInfo>
#include <QScopeGuard>

static constexpr auto Suffix = "velbatch";

QMBatchProcessorDocument::QMBatchProcessorDocument(const QMBatchProcessor &processor) :
    Document(std::make_shared<platform::Undo>()), _processor(processor), _settings(*this) {}

void QMBatchProcessorDocument::newBatchProcessor() {
    const auto document = std::make_shared<QMBatchProcessorDocument>();
    Documents::shared().add(document, tr("Untitled Batch"));
    document->showWindow();
}

std::shared_ptr<Document> QMBatchProcessorDocument::openFile(const QString &path) {
    const QFileInfo file(path);
    if (file.suffix().toLower() != Suffix)
        return nullptr;
    const auto bytes = platform::readFile(path);
    const auto processor = bytes ? QMBatchProcessor::read(*bytes) : bytes.error();
    if (!processor) {
        QMErrorPresenter::showMessage(tr("“%1” can't be opened.").arg(file.fileName()),
                                      processor.error().text);
        return nullptr;
    }
    const auto document = std::make_shared<QMBatchProcessorDocument>(*processor);
    document->setPath(path);
    Documents::shared().add(document);
    document->showWindow();
    return document;
}

QWidget *QMBatchProcessorDocument::makeWindow() {
    return new QMBatchProcessorController(
        std::static_pointer_cast<QMBatchProcessorDocument>(shared_from_this()));
}

QList<FileKind> QMBatchProcessorDocument::fileKinds(SaveKind) const { return {{tr("Batch"), Suffix}}; }

Document::Writing QMBatchProcessorDocument::prepareToWrite(const QString &path, SaveKind) {
    if (auto *window = static_cast<QMBatchProcessorController *>(this->window()))
        window->commitEditing();
    noteStateToWrite();
    return [path, archive = _processor.archive()]() -> platform::Result<> {
        return archive ? platform::writeFile(path, *archive) : archive.error();
    };
}

// Changes

void QMBatchProcessorDocument::noteEdit() {
    noteChange();
    Q_EMIT changed();
}

void QMBatchProcessorDocument::setFormat(const std::shared_ptr<const QMSoundFormat> &format) {
    if (format == _processor.format)
        return;
    _processor.setFormat(format);
    noteEdit();
}

void QMBatchProcessorDocument::askForFormatSettings() {
    if (_processor.format->settingsForMetadata(_processor.metadata))
        noteEdit();
}

void QMBatchProcessorDocument::setActions(const std::vector<std::shared_ptr<QMBatchAction>> &actions) {
    _processor.actions = actions;
    noteEdit();
}

/// Shows that subfolders are kept if there is no separate folder, because each result is then beside its
/// original.
QVariant QMBatchProcessorDocument::Settings::value(const QString &key) const {
    const QMBatchProcessor &processor = _document._processor;
    return key == "QMHierarchy" && processor.location.isEmpty() ? true : processor.value(key);
}

void QMBatchProcessorDocument::Settings::setValue(const QString &key, const QVariant &value) {
    QMBatchProcessor &processor = _document._processor;
    const QVariant before = this->value(key);
    const bool hadPlace = !processor.location.isEmpty();
    processor.setValue(key, value);
    if (this->value(key) == before)
        return;
    Q_EMIT changed(key);
    if (key == "QMLocation") {
        processor.hierarchy |= !hadPlace; // keeps the value that the form has shown so far
        Q_EMIT changed("QMHierarchy");
    }
    _document.noteEdit();
}

// Running

void QMBatchProcessorDocument::processFiles(const QStringList &paths) {
    if (_running)
        return QMErrorPresenter::showMessage(tr("A batch is already running"),
                                             tr("Wait until it has finished, or cancel it."), window());
    // A copy for this run, because the user may change the batch meanwhile.
    const auto archive = _processor.archive();
    const auto processor = archive ? QMBatchProcessor::read(*archive) : archive.error();
    if (!processor)
        return QMErrorPresenter::presentError(processor.error(), window());
    _running.emplace();
    Q_EMIT runningChanged();

    const auto task = std::make_shared<QMTaskController>();
    task->showIn(window());
    task->setNotificationType(tr("Batch Processing"));
    task->startTaskWithName(tr("Batch Processor"));
    connect(this, &Document::closed, this, [running = std::weak_ptr(task)] {
        if (const auto task = running.lock())
            task->showIn(nullptr); // the run continues
    });
    const auto self = std::static_pointer_cast<QMBatchProcessorDocument>(shared_from_this());
    platform::async([self, task, paths, processor = *processor]() mutable {
        const auto report = std::make_shared<BatchReport>();
        const auto ended = qScopeGuard([&] {
            task->stopTask();
            platform::inMainAfter(0, [self = std::move(self), report] { self->finishRun(*report); });
        });
        runBatch(processor, paths, *report, *task);
    });
}

void QMBatchProcessorDocument::finishRun(const BatchReport &report) {
    _running.reset();
    Q_EMIT runningChanged();
    showWarnings(report, window());
}

#include "moc_QMBatchProcessorDocument.cpp"
