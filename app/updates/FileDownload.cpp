#include "app/updates/FileDownload.h"

#include "framework/services/QMTaskController.h"
#include "platform/base/Errors.h"
#include "platform/base/Numbers.h"
#include "platform/events/Threads.h"
#include "platform/network/Http.h"

#include <QCoreApplication>
#include <QFile>
#include <QTimer>
#include <algorithm>
#include <atomic>

// For files without an announced length:
static constexpr int64_t UsualBytes = 7'000'000, MostBytes = 1 << 30;

namespace {

struct DownloadTexts {
    Q_DECLARE_TR_FUNCTIONS(FileDownload)
};

struct State {
    std::atomic<int64_t> received = 0;
    std::atomic<bool> cancelled = false;
};

} // namespace

DownloadTask::DownloadTask(const QString &name) : _name(name), _task(std::make_shared<QMTaskController>()) {
    _task->setCanPause(false);
    _task->setNotificationType(DownloadTexts::tr("File Operation"));
    _task->startTaskWithName(name);
}

DownloadProgress DownloadTask::progress() const {
    return [task = _task](const QString &sizes, double fraction) {
        task->setTaskName(sizes);
        return task->progressTask(fraction);
    };
}

bool DownloadTask::end(bool isComplete) const {
    if (!isComplete)
        _task->cancel(); // prevents a message about a successful download
    _task->setTaskName(_name);
    _task->stopTask();
    return !_task->cancelled();
}

static platform::Result<> save(const QUrl &url, const QString &path, int64_t mostBytes, State &state) {
    QFile file(path);
    if (!file.open(QFile::WriteOnly | QFile::Unbuffered))
        return platform::errorWithText(file.errorString());
    bool isWritten = true, isTooLong = false;
    const auto write = [&](const platform::HttpAnswer &answer, const QByteArray &piece) {
        isTooLong = std::max<int64_t>(answer.length, state.received + piece.size()) > mostBytes;
        if (isTooLong)
            return false;
        isWritten = file.write(piece) == piece.size();
        state.received += piece.size();
        return isWritten;
    };
    const auto received = platform::receive({url}, write, [&] { return state.cancelled.load(); });
    if (isTooLong)
        return platform::errorWithText(
            DownloadTexts::tr("%1 sends more than there should be.").arg(url.host()));
    return isWritten ? received : platform::errorWithText(file.errorString());
}

static QString sizeText(int64_t bytes) {
    constexpr int64_t MB = 1 << 20;
    return bytes > MB ? platform::shownNumber(double(bytes) / MB, 1) + DownloadTexts::tr("MB")
                      : QString::number(double(bytes) / 1024, 'f', 0) + DownloadTexts::tr("kB");
}

void downloadFile(const QUrl &url, const QString &path, int64_t announcedBytes,
                  const DownloadProgress &progress,
                  const std::function<void(const platform::Result<> &)> &completion) {
    const int64_t expected = announcedBytes > 0 ? announcedBytes : UsualBytes;
    const int64_t most = announcedBytes > 0 ? announcedBytes : MostBytes;
    const auto state = std::make_shared<State>();
    auto *timer = new QTimer(qApp);
    timer->callOnTimeout([=] {
        const int64_t received = state->received;
        const QString sizes = sizeText(received) + " / " + sizeText(expected);
        if (progress(sizes, double(received) / double(expected)))
            state->cancelled = true;
    });
    timer->start(100);
    platform::async([=] {
        const platform::Result<> saved = save(url, path, most, *state);
        platform::inMainAsync([=] {
            delete timer;
            completion(saved);
        });
    });
}
