#include "app/shell/Documents.h"

#include "app/document/QMSoundDocument.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "tests/driver/Driver.h"
#include "tests/driver/Lines.h"

#include <QFileInfo>

/// Opens a file that isn't a sound as another kind of document.
static QString openOther(Driver &driver, const QString &path) {
    const auto before = Documents::shared().all();
    driver.dialogs().forgetAlert();
    Documents::shared().open({path});
    driver.waitForWork();
    const auto &now = Documents::shared().all();
    if (now.size() <= before.size())
        throw Refusal{"It could not be opened. " + driver.dialogs().lastAlert()};
    driver.choose(now.back());
    return {};
}

static QString open(Driver &driver, Words &words) {
    const QString path = QFileInfo(words.next("A path")).absoluteFilePath();
    const auto opened = QMSoundDocument::openFile(path);
    if (!opened)
        return openOther(driver, path);
    driver.waitForWork();
    if (!opened->isReady())
        throw Refusal{"The file could not be read"};
    driver.choose(opened);
    return {};
}

static QString close(Driver &driver, Words &) {
    driver.anyDocument().close();
    return {};
}

static QString make(Driver &driver, Words &words) {
    const double rate = double(words.number("A rate"));
    const int bytes = int(words.number("A number of bits") / 8);
    driver.choose(QMSoundDocument::newDocument({rate, bytes, int(words.number("A number of channels"))}));
    return {};
}

static QString choose(Driver &driver, Words &words) {
    const auto &documents = Documents::shared().all();
    const auto index = size_t(words.number("A number") - 1);
    if (index >= documents.size())
        throw Refusal{"There is no such document"};
    driver.choose(documents[index]);
    return {};
}

using Saved = std::optional<bool>;

static void saveSound(QMSoundDocument &document, const QString &path, Words &words, Saved &saved) {
    const QMSoundFormatManager &formats = QMSoundFormatManager::sharedInstance();
    const auto format = words.atEnd() ? formats.formatForExtension(QFileInfo(path).suffix().toLower())
                                      : formats.formatForName(words.next("A format"));
    if (!format)
        throw Refusal{"There is no such format"};
    document.saveWith(path, Document::SaveKind::SaveAs, {format}, [&saved](bool done) { saved = done; });
}

static QString save(Driver &driver, Words &words) {
    const QString path = QFileInfo(words.next("A path")).absoluteFilePath();
    driver.dialogs().forgetAlert();
    Saved saved;
    if (auto *sound = dynamic_cast<QMSoundDocument *>(&driver.anyDocument()))
        saveSound(*sound, path, words, saved);
    else
        driver.anyDocument().save(path, Document::SaveKind::SaveTo, [&saved](bool done) { saved = done; });
    driver.waitForWork();
    if (!saved.value_or(false))
        throw Refusal{"It was not saved. " + driver.dialogs().lastAlert()};
    return {};
}

static QString setMetadata(Driver &driver, Words &words) {
    const QString key = words.next("A key");
    QVariantMap metadata = driver.document().metadata();
    metadata[key] = words.json();
    driver.document().setUndoMetadata(metadata);
    return {};
}

static const Lines lines = {
    {"open PATH", "Opens a file, and chooses it for the next lines.", open},
    {"close", "Closes the document without a question.", close},
    {"new RATE BITS CHANNELS", "Makes an empty document.", make},
    {"document NUMBER", "Chooses a document for the next lines. The one that has been open longest is 1.",
     choose},
    {"save PATH [FORMAT]",
     "Saves the document in another file. Without a name of a format, the extension decides. Documents\n"
     "other than sounds save a copy.",
     save},
    {"metadata KEY VALUE", "Changes a tag of the document. The value is JSON.", setMetadata},
};
