#pragma once

#include "platform/base/Result.h"

#include <QUrl>
#include <functional>

/// Ten times a second: how much has come, "3.2MB / 7.0MB", and as a part of what was announced. Yes: that was
/// enough, the download ends as cancelled.
using DownloadProgress = std::function<bool(const QString &sizes, double fraction)>;

/// Brings a file from a server and writes it to a path as it comes. What is there after a failure is its
/// caller's to remove. Call it on the main thread, which hears of the progress and the end.
void downloadFile(const QUrl &url, const QString &path, int64_t announcedBytes,
                  const DownloadProgress &progress,
                  const std::function<void(const platform::Result<> &)> &completion);
