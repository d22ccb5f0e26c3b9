#include "app/shell/Documents.h"

#include "app/shell/Document.h"
#include "app/shell/RecentFiles.h"
#include "framework/services/QMErrorPresenter.h"
#include "framework/services/QMTaskController.h"
#include "platform/desktop/Commands.h"
#include "platform/desktop/ForeignWindows.h"
#include "platform/events/Threads.h"
#include "platform/system/Files.h"

#include <QApplication>
#include <QCollator>
#include <QDialog>
#include <QWindow>
#include <algorithm>
#include <filesystem>
#include <map>
#include <set>

namespace fs = std::filesystem;

Documents &Documents::shared() {
    static Documents documents;
    return documents;
}

Documents::Documents() { connect(qApp, &QApplication::focusWindowChanged, this, &Documents::followCurrent); }

/// Returns "Untitled", "Untitled 2" and so on: the first name that no document has.
static QString freeName(const QString &untitled, const std::vector<std::shared_ptr<Document>> &documents) {
    QString name = untitled;
    const auto isTaken = [&](const auto &document) { return document->displayName() == name; };
    for (int number = 2; std::ranges::any_of(documents, isTaken); ++number)
        name = untitled + ' ' + QString::number(number);
    return name;
}

void Documents::add(const std::shared_ptr<Document> &document, const QString &untitled) {
    if (document->displayName().isEmpty())
        document->setName(freeName(untitled, _documents));
    if (!_running)
        _running.emplace();
    _documents.push_back(document);
    Q_EMIT changed();
}

void Documents::remove(const std::shared_ptr<Document> &document) {
    if (std::erase(_documents, document) == 0)
        return;
    Q_EMIT changed();
    followCurrent();
    if (_documents.empty())
        _running.reset();
}

std::shared_ptr<Document> Documents::current() const {
    QWidget *front = platform::frontWindow();
    const auto found = std::ranges::find_if(
        _documents, [&](const auto &document) { return front && document->window() == front; });
    return found == _documents.end() ? nullptr : *found;
}

void Documents::followCurrent() {
    const auto now = current();
    if (now == _current.lock())
        return;
    _current = now;
    Q_EMIT currentChanged();
}

// Opening

void Documents::addOpener(const Opener &opener, const QString &extension) {
    _openers.push_back(opener);
    if (!extension.isEmpty())
        _extensions += extension;
}

struct Documents::Opening {
    QStringList named; ///< the files that the user named, and whose failures are therefore reported
    QStringList files;
    QStringList refused;
    bool found = false; ///< whether any file could be opened
};

/// Returns what a path leads to. QFileInfo finds no files whose names aren't valid UTF-8.
static fs::file_type typeOf(const QString &path) {
    std::error_code failure;
    return fs::status(platform::systemPath(path).toStdString(), failure).type();
}

/// Adds all files in a folder, except hidden ones. A folder to which several links lead is looked through
/// once. Stops when the task is cancelled.
static void addFiles(const fs::path &folder, std::set<fs::path> &seen, QStringList &files,
                     QMProcessing &task) {
    std::error_code failure;
    if (!seen.insert(fs::canonical(folder, failure)).second || task.progressTask(0))
        return;
    for (fs::directory_iterator entry(folder, failure), end; !failure && entry != end;
         entry.increment(failure)) {
        std::error_code unknown;
        if (entry->path().filename().native().starts_with('.'))
            continue;
        if (entry->is_directory(unknown))
            addFiles(entry->path(), seen, files, task);
        else if (entry->is_regular_file(unknown))
            files += QFile::decodeName(entry->path().c_str());
    }
}

/// Returns all files in a folder, in the order of file managers.
static QStringList filesIn(const QString &folder, QMProcessing &task) {
    std::set<fs::path> seen;
    QStringList files;
    addFiles(platform::systemPath(folder).toStdString(), seen, files, task);
    QCollator order;
    order.setNumericMode(true);
    std::ranges::sort(files, order);
    return files;
}

void Documents::open(const QStringList &paths) {
    platform::async([paths] {
        const auto opening = std::make_shared<Opening>();
        const auto task = QMTaskController::taskWithName(tr("Look for sounds"));
        for (const QString &path : paths) {
            const QString place = QFileInfo(path).absoluteFilePath();
            opening->named += place;
            opening->files +=
                typeOf(place) == fs::file_type::directory ? filesIn(place, *task) : QStringList(place);
        }
        task->stopTask();
        platform::inMainAsync([opening, isCancelled = task->cancelled()] {
            if (!isCancelled)
                return shared().openNext(opening);
            const QEventLoopLocker last; // its end is also that of the editor if nothing is open
        });
    });
}

static constexpr int MostNames = 10;

static void tellRefused(const QStringList &paths) {
    if (paths.isEmpty())
        return;
    QStringList names;
    for (const QString &path : paths)
        names += QFileInfo(path).fileName();
    if (names.size() > MostNames)
        names = names.mid(0, MostNames) << "…";
    if (paths.size() > 1) {
        QMErrorPresenter::showMessage(Documents::tr("Some files can't be opened."), names.join('\n'));
        return;
    }
    const fs::file_type type = typeOf(paths[0]);
    QString reason = Documents::tr("It is of no kind that the editor knows.");
    if (type == fs::file_type::directory)
        reason = Documents::tr("There is nothing in this folder that the editor knows.");
    else if (!FileState::of(paths[0]).exists())
        reason = Documents::tr("There is no such file.");
    else if (type != fs::file_type::regular)
        reason = Documents::tr("This is not a file.");
    QMErrorPresenter::showMessage(Documents::tr("“%1” can't be opened.").arg(names[0]), reason);
}

/// Opens one file in each event, so that windows respond while hundreds are opened.
void Documents::openNext(const std::shared_ptr<Opening> &opening) {
    if (opening->files.isEmpty()) {
        tellRefused(opening->found ? opening->refused : opening->named);
        return;
    }
    const QString path = opening->files.takeFirst();
    const bool isOpen = openFile(path);
    opening->found |= isOpen;
    if (opening->named.contains(path)) {
        if (isOpen)
            noteRecentFile(path);
        else
            opening->refused += path;
    }
    platform::inMainAfter(0, [opening] { shared().openNext(opening); });
}

bool Documents::openFile(const QString &path) {
    if (typeOf(path) != fs::file_type::regular) // reading a pipe would wait for another program
        return false;
    const FileState file = FileState::of(path);
    for (const auto &document : _documents) {
        if (document->path() != path && !document->file().isSameFile(file))
            continue;
        if (QWidget *window = document->window()) {
            platform::bringToFront(*window);
            document->showWindow();
        }
        return true;
    }
    return std::ranges::any_of(_openers, [&](const Opener &opener) { return opener(path) != nullptr; });
}

// Closing

static bool hasDialog(const QWidget *window) {
    return window && std::ranges::any_of(window->findChildren<QDialog *>(), &QWidget::isVisible);
}

void Documents::closeUntouched() {
    for (const auto &document : std::vector(_documents))
        if (document->isUntouched() && !hasDialog(document->window()))
            document->close();
}

/// Remembers the document's state for which the user has answered. After a change, the question comes again.
struct Documents::Leaving {
    std::map<std::shared_ptr<Document>, Document::State> decided;
    std::function<void(bool)> closed;

    bool isDecided(const std::shared_ptr<Document> &document) const {
        if (document->isSaving() || document->isExporting())
            return false;
        const auto found = decided.find(document);
        return found != decided.end() && found->second == document->state();
    }
};

void Documents::closeAll(const std::function<void(bool)> &closed) {
    askNext(std::make_shared<Leaving>(Leaving{.closed = closed}));
}

void Documents::askNext(const std::shared_ptr<Leaving> &leaving) {
    const auto undecided = std::ranges::find_if_not(
        _documents, [&](const auto &document) { return leaving->isDecided(document); });
    if (undecided == _documents.end()) {
        for (const auto &document : std::vector(_documents))
            document->close();
        leaving->closed(true);
        return;
    }
    (*undecided)->askToLeave([leaving, document = *undecided](bool mayLeave) {
        if (!mayLeave) {
            leaving->closed(false);
            return;
        }
        leaving->decided.insert_or_assign(document, document->state());
        shared().askNext(leaving);
    });
}

#include "moc_Documents.cpp"
