#include "app/batch/FileGathering.h"

#include "app/batch/BatchReport.h"
#include "app/batch/QMBatchProcessor.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/services/QMProcessing.h"
#include "platform/system/UserDefaults.h"

#include <QDir>
#include <QRegularExpression>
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
    /// Links may lead to where one has been already, and even round in circles.
    bool isNew(const QFileInfo &entry) {
        const bool isNew = _seen.insert(FileState::of(entry.filePath()).id()).second;
        if (!isNew)
            _report.warnOf(entry.fileName(), tr("It is there under another name, too, and is taken once."));
        return isNew;
    }

    void addFolder(const QFileInfo &folder, const QString &prefix) {
        const QDir content(folder.filePath());
        if (!content.isReadable())
            return _report.failOf(folder.fileName(), tr("This folder can't be read."));
        const auto all = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
        for (const QFileInfo &entry : content.entryInfoList(all, QDir::Name | QDir::IgnoreCase)) {
            if (_task.cancelled())
                return;
            if (isOfSystem(entry.fileName()) || (entry.isDir() && !_processor.recursive))
                continue;
            add(entry, entry.isDir() ? prefix + entry.fileName() + '/' : prefix);
        }
    }

    /// What the Trash holds, what the Mac keeps beside its files, and what is still being written.
    static bool isOfSystem(const QString &name) {
        return name.startsWith(".Trash") || name.startsWith("._") || name.startsWith(".velmora-");
    }

    void addFile(const QFileInfo &file, const QString &prefix) {
        const QMSoundFormatManager &formats = QMSoundFormatManager::sharedInstance();
        const bool isNamedAsSound = formats.formatForExtension(file.suffix().toLower()) != nullptr;
        const bool withExtension = platform::UserDefaults::standard().value("QMParseFileExtensions").toBool();
        const auto match = _filter.match(withExtension ? file.fileName() : file.completeBaseName());
        if (_processor.doFilterFiles && !match.hasMatch())
            return;
        if (!file.isFile() && isNamedAsSound)
            return _report.failOf(file.fileName(),
                                  file.exists() ? tr("This is not a file.") : tr("There is no such file."));
        const auto format = formats.formatForFile(file.filePath());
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
