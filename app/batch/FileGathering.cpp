#include "app/batch/FileGathering.h"

#include "app/batch/BatchReport.h"
#include "app/batch/QMBatchProcessor.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/services/QMProcessing.h"
#include "platform/system/Files.h"
#include "platform/system/UserDefaults.h"

#include <QMimeDatabase>
#include <QRegularExpression>
#include <algorithm>
#include <set>

namespace {

class Gathering {
    Q_DECLARE_TR_FUNCTIONS(BatchReport)
public:
    Gathering(const QMBatchProcessor &processor, BatchReport &report, const QMProcessing &task) :
        _processor(processor), _report(report), _task(task), _filter(processor.fileFilter) {}

    void add(const QFileInfo &entry, const QString &prefix) {
        if (!entry.isDir())
            addFile(entry, prefix);
        else if (isNew(entry))
            addFolder(entry, prefix);
    }

    std::vector<BatchFile> files;

private:
    /// Returns whether the file or folder is new. Links can lead to the same place again, even in circles.
    bool isNew(const QFileInfo &entry) {
        const bool isNew = _seen.insert(FileState::of(entry.filePath()).id()).second;
        if (!isNew)
            _report.warnOf(entry.fileName(), tr("It is there under another name, too, and is taken once."));
        return isNew;
    }

    void addFolder(const QFileInfo &folder, const QString &prefix) {
        if (!folder.isReadable())
            return _report.failOf(folder.fileName(), tr("This folder can't be read."));
        const auto report = [&](const QString &name, bool isFolder) {
            if (isFolder ? _processor.recursive : isNamedAsSound(name))
                _report.failOf(prefix + name,
                               tr("Its name has letters in an old encoding. Rename it first."));
        };
        QFileInfoList entries = platform::entriesIn(folder.filePath(), report);
        std::ranges::sort(entries, [](const QFileInfo &a, const QFileInfo &b) {
            return a.fileName().compare(b.fileName(), Qt::CaseInsensitive) < 0;
        });
        for (const QFileInfo &entry : entries) {
            if (_task.cancelled())
                return;
            if (isOfSystem(entry.fileName()) || (entry.isDir() && !_processor.recursive))
                continue;
            const size_t before = files.size();
            add(entry, entry.isDir() ? prefix + entry.fileName() + '/' : prefix);
            if (entry.isDir() && entry.isSymLink() && files.size() > before)
                _report.warnOf(prefix + entry.fileName(),
                               tr("This link leads to '%1', whose files were taken, too.")
                                   .arg(entry.canonicalFilePath()));
        }
    }

    static bool isNamedAsSound(const QString &name) {
        const QString extension = QFileInfo(name).suffix().toLower();
        return QMSoundFormatManager::sharedInstance().formatForExtension(extension) != nullptr;
    }

    /// Returns whether this is a sound or a film in a format that can't be read.
    static bool isOtherSound(const QString &name) {
        const QMimeType type = QMimeDatabase().mimeTypeForFile(name, QMimeDatabase::MatchExtension);
        static const QStringList playlists = {"audio/x-mpegurl", "audio/x-scpls", "audio/x-ms-asx"};
        return (type.name().startsWith("audio/") || type.name().startsWith("video/")) &&
               !playlists.contains(type.name());
    }

    /// Returns whether the name belongs to the Trash, to additional files of the Mac, or to an unfinished
    /// file.
    static bool isOfSystem(const QString &name) {
        return name.startsWith(".Trash") || name.startsWith("._") || name.startsWith(".velmora-");
    }

    void addFile(const QFileInfo &file, const QString &prefix) {
        const bool withExtension = platform::UserDefaults::standard().value("QMParseFileExtensions").toBool();
        const auto match = _filter.match(withExtension ? file.fileName() : file.completeBaseName());
        if (_processor.doFilterFiles && !match.hasMatch())
            return;
        if (!file.isFile() && isNamedAsSound(file.fileName()))
            return _report.failOf(prefix + file.fileName(),
                                  file.exists() ? tr("This is not a file.") : tr("There is no such file."));
        const auto format = QMSoundFormatManager::sharedInstance().formatForFile(file.filePath());
        if (!format && file.isFile() && isOtherSound(file.fileName()))
            _report.warnOf(prefix + file.fileName(), tr("Sounds of this kind can't be read."));
        if (format && isNew(file))
            files.push_back({file.filePath(), prefix, format, FileState::of(file.filePath()),
                             _processor.doFilterFiles ? match.capturedTexts() : QStringList()});
    }

    const QMBatchProcessor &_processor;
    BatchReport &_report;
    const QMProcessing &_task;
    const QRegularExpression _filter;
    std::set<FileState::Id> _seen;
};

} // namespace

std::vector<BatchFile> gatherFiles(const QStringList &paths, const QMBatchProcessor &processor,
                                   BatchReport &report, const QMProcessing &task) {
    Gathering gathering(processor, report, task);
    for (const QString &path : paths)
        gathering.add(QFileInfo(QFileInfo(path).absoluteFilePath()), {});
    return gathering.files;
}
