#include "app/analysis/QMSpectrumDocument.h"

#include "app/analysis/QMSpectrumController.h"
#include "app/shell/Documents.h"
#include "platform/events/Undo.h"
#include "platform/system/Files.h"

std::shared_ptr<QMSpectrumDocument> QMSpectrumDocument::documentWithSpectrum(const Spectrum &spectrum,
                                                                             const QString &name) {
    const auto document = std::make_shared<QMSpectrumDocument>(spectrum);
    document->setName(name);
    Documents::shared().add(document);
    document->showWindow();
    return document;
}

QMSpectrumDocument::QMSpectrumDocument(const Spectrum &spectrum) :
    Document(std::make_shared<platform::Undo>()), _spectrum(spectrum) {}

QWidget *QMSpectrumDocument::makeWindow() {
    return new QMSpectrumController(std::static_pointer_cast<QMSpectrumDocument>(shared_from_this()));
}

bool QMSpectrumDocument::validate(platform::CommandItem &item) {
    if (item.command == "saveDocumentTo:")
        item.title = tr("Export...");
    return item.command != "saveDocument:" && item.command != "saveDocumentAs:" && Document::validate(item);
}

QList<FileKind> QMSpectrumDocument::fileKinds(SaveKind) const { return {{tr("Text with Tabs"), "txt"}}; }

Document::Writing QMSpectrumDocument::prepareToWrite(const QString &path, SaveKind) {
    return [path, spectrum = _spectrum] { return platform::writeFile(path, spectrum.text()); };
}

#include "moc_QMSpectrumDocument.cpp"
