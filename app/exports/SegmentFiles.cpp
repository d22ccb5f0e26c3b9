#include "app/exports/SegmentFiles.h"

#include "framework/formats/QMSoundFormat.h"
#include "framework/services/QMTaskMultiSplitter.h"
#include "platform/base/Errors.h"
#include "platform/events/OneOfMany.h"
#include "platform/system/Trash.h"

#include <QCoreApplication>
#include <QDir>
#include <QTemporaryDir>
#include <atomic>

using platform::Error;
using platform::Result;
using Contents = QMSoundDocument::Contents;

namespace {

class Writing {
    Q_DECLARE_TR_FUNCTIONS(SegmentFiles)
public:
    Writing(const Contents &document, const std::vector<Segment> &segments,
            const QMSoundDocument::SaveChoice &choice, bool numbered, QMProcessing &task) :
        _document(document),
        _segments(segments),
        _choice(choice),
        _numbered(numbered && segments.size() > 1),
        _task(task),
        _names(fileNames(segments, choice.format->defaultExtension())) {}

    Result<> run(const QDir &folder) {
        QMTaskMultiSplitter tasks(_task, int(_segments.size()));
        platform::parallel(int(_segments.size()), [&](int index) {
            const platform::OneOfMany here;
            if (_hasFailed || _task.cancelled())
                return;
            const Result<> written = write(size_t(index), folder, *tasks.retrieveNextSlave());
            if (!written && !_hasFailed.exchange(true))
                _failure = written;
        });
        return _task.cancelled() ? Result<>(Error::cancelled()) : _failure;
    }

private:
    Result<> write(size_t index, const QDir &folder, QMProcessing &task) const {
        const QString name = _names[qsizetype(index)];
        Contents contents = contentsOf(_segments[index], _document);
        if (_numbered) {
            contents.metadata["QMTrack"] = QString("%1/%2").arg(index + 1).arg(_segments.size());
            contents.metadata["QMTitle"] = QFileInfo(name).completeBaseName();
        }
        const Result<> written = QMSoundDocument::write(contents, folder.filePath(name), _choice, task);
        if (written || written.error().isCancelled())
            return written;
        return platform::errorWithText(tr("'%1' could not be written.").arg(name) + ' ' +
                                       written.error().text);
    }

    const Contents &_document;
    const std::vector<Segment> &_segments;
    const QMSoundDocument::SaveChoice &_choice;
    const bool _numbered;
    QMProcessing &_task;
    const QStringList _names;
    std::atomic<bool> _hasFailed = false; ///< then no other file begins
    Result<> _failure;                    ///< the first
};

} // namespace

Result<> writeSegments(const Contents &document, const std::vector<Segment> &segments, const QString &path,
                       const QMSoundDocument::SaveChoice &choice, bool numbered, QMProcessing &task) {
    const QFileInfo place(path);
    const QTemporaryDir beside(place.path() + "/.velmora-XXXXXX");
    const QDir files(beside.filePath("files")); // with the permissions of any new folder
    if (!beside.isValid() || !QDir().mkdir(files.path()))
        return platform::errorWithText(
            QCoreApplication::translate("SegmentFiles", "The directory %1 could not be created!").arg(path) +
            ' ' +
            QCoreApplication::translate(
                "SegmentFiles", "Make sure that you have sufficient privileges to write to this location."));
    if (Result<> written = Writing(document, segments, choice, numbered, task).run(files); !written)
        return written;
    if (place.exists())
        return platform::replaceAndTrash(files.path(), path);
    if (!QDir().rename(files.path(), path))
        return platform::lastSystemError();
    return {};
}
