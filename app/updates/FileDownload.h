#pragma once

#include "platform/base/Result.h"

#include <QUrl>
#include <functional>
#include <memory>

class QMTaskController;

/// Ten times a second: how much has come, "3.2MB / 7.0MB", and as a part of what is expected. Yes: that was
/// enough, the download ends as cancelled.
using DownloadProgress = std::function<bool(const QString &sizes, double fraction)>;

/// Shows a download among the other tasks, where the user can cancel it, from the first moment on. Copies are
/// the same.
class DownloadTask {
public:
    explicit DownloadTask(const QString &name);
    DownloadProgress progress() const;
    /// When nothing more comes. No: it has failed, or the user has cancelled it.
    bool end(bool isComplete) const;

private:
    const QString _name;
    const std::shared_ptr<QMTaskController> _task;
};

/// Brings a file from a server and writes it to a path as it comes. One that is longer than announced fails;
/// 0: nobody has said how long it is. What is there after a failure is its caller's to remove. Call it on the
/// main thread, which hears of the progress and the end.
void downloadFile(const QUrl &url, const QString &path, int64_t announcedBytes,
                  const DownloadProgress &progress,
                  const std::function<void(const platform::Result<> &)> &completion);
