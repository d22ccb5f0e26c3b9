#pragma once

#include "platform/base/Result.h"

#include <QUrl>
#include <functional>
#include <memory>

class QMTaskController;

/// Called ten times per second with the received size as text, such as "3.2MB / 7.0MB", and as a fraction of
/// the expected one. Returns true to cancel the download.
using DownloadProgress = std::function<bool(const QString &sizes, double fraction)>;

/// Shows a download as a task, which the user can cancel, from the beginning on. Copies refer to the same
/// task.
class DownloadTask {
public:
    explicit DownloadTask(const QString &name);
    DownloadProgress progress() const;
    /// Call this when the download has finished. Returns false if it failed or the user has cancelled it.
    bool end(bool isComplete) const;

private:
    const QString _name;
    const std::shared_ptr<QMTaskController> _task;
};

/// Downloads a file, and writes it to a path while it arrives. Fails if the file is longer than announced;
/// pass 0 if its length is unknown. After a failure, the caller has to remove the incomplete file. Call this
/// on the main thread, on which `progress` and `completion` are called, too.
void downloadFile(const QUrl &url, const QString &path, int64_t announcedBytes,
                  const DownloadProgress &progress,
                  const std::function<void(const platform::Result<> &)> &completion);
