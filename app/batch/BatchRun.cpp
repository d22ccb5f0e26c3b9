#include "app/batch/BatchRun.h"

#include "app/batch/BatchWork.h"
#include "framework/base/TempFilesVolume.h"
#include "framework/services/QMTaskMultiSplitter.h"
#include "platform/events/OneOfMany.h"
#include "platform/events/Threads.h"
#include "platform/system/Machine.h"
#include "platform/system/UserDefaults.h"

#include <QStorageInfo>
#include <algorithm>
#include <condition_variable>

/// The estimated space for processing a file, as a multiple of the file's size.
static constexpr qint64 Growth = 12;

namespace {

class Line {
public:
    Line(const std::vector<BatchFile> &files, const QMProcessing &task, qint64 room) :
        _files(files), _task(task), _room(room) {}

    /// Returns the next file as soon as there is enough space for it, or null if there are no more.
    const BatchFile *take() {
        std::unique_lock lock(_mutex);
        _changed.wait(lock,
                      [this] { return isOver() || _used == 0 || _used + sizeOf(_files[_next]) <= _room; });
        if (isOver())
            return nullptr;
        _used += sizeOf(_files[_next]);
        return &_files[_next++];
    }

    void finish(const BatchFile &file) {
        const std::lock_guard lock(_mutex);
        _used -= sizeOf(file);
        _changed.notify_all();
    }

private:
    bool isOver() const { return _next == _files.size() || _task.cancelled(); }
    static qint64 sizeOf(const BatchFile &file) { return file.state.size * Growth; }

    const std::vector<BatchFile> &_files;
    const QMProcessing &_task;
    const qint64 _room;
    std::mutex _mutex; // guards the following members
    std::condition_variable _changed;
    size_t _next = 0;
    qint64 _used = 0;
};

} // namespace

static int numberOfWorkers(size_t files) {
    const qint64 limit = platform::UserDefaults::standard().integer("QMMaxThreadsBatch");
    const qint64 most =
        limit > 0 ? std::min<qint64>(limit, platform::physicalCores()) : platform::physicalCores();
    return int(std::min<qint64>(most, qint64(files)));
}

void workSideBySide(const std::vector<BatchFile> &files, QMProcessing &task,
                    const std::function<void(const BatchFile &, QMProcessing &)> &work) {
    Line line(files, task, QStorageInfo(tempFilesVolume()).bytesAvailable() / 2);
    QMTaskMultiSplitter shares(task, int(files.size()));
    const auto pull = [&] {
        const platform::OneOfMany here;
        while (const BatchFile *file = line.take()) {
            work(*file, *shares.retrieveNextSlave());
            line.finish(*file);
        }
    };
    std::vector<platform::Completion> others(size_t(std::max(numberOfWorkers(files.size()) - 1, 0)));
    for (const platform::Completion &ended : others)
        platform::async([&pull, ended] {
            pull();
            ended.finish();
        });
    pull();
    for (const platform::Completion &ended : others)
        ended.wait();
}

void runBatch(const QMBatchProcessor &processor, const QStringList &paths, BatchReport &report,
              QMProcessing &task) {
    if (const QString problem = processor.problem(); !problem.isEmpty())
        return report.fail(problem);
    const std::vector<BatchFile> files = gatherFiles(paths, processor, report, task);
    if (files.empty() && !task.cancelled())
        return report.warn(BatchReport::tr("No sound files were found."));
    BatchWork work(processor, files, report);
    std::mutex mutex; // guards the names
    QStringList finished;
    workSideBySide(files, task, [&](const BatchFile &file, QMProcessing &share) {
        if (!work.process(file, share))
            return;
        const std::lock_guard lock(mutex);
        finished += file.name();
    });
    if (!task.cancelled())
        return;
    report.warn(BatchReport::tr("Processing cancelled by user."));
    finished.sort();
    if (!finished.isEmpty())
        report.note(BatchReport::tr("These files are finished: %1").arg(finished.join(", ")));
}
