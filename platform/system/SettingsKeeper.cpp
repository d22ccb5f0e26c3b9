#include "platform/system/SettingsKeeper.h"

#include "platform/events/CrashStack.h"
#include "platform/system/Folders.h"

#include <QFile>
#include <algorithm>
#include <cstdlib>
#include <poll.h>
#include <sys/eventfd.h>
#include <sys/inotify.h>
#include <unistd.h>

namespace platform {

namespace {

/// In milliseconds, so that moving a slider doesn't write to the disk all the time.
constexpr int GatherTime = 200;
constexpr int RetryTime = 30'000; ///< in milliseconds, after a failure

/// Returns whether one of the settings files has changed. Names with a dot belong to locks and unfinished
/// files.
bool hasNews(int watch) {
    alignas(inotify_event) char buffer[4096];
    bool news = false;
    while (const ssize_t size = std::max<ssize_t>(read(watch, buffer, sizeof buffer), 0)) {
        for (const char *at = buffer; at < buffer + size;) {
            const auto *event = reinterpret_cast<const inotify_event *>(at);
            news |= event->len > 0 && event->name[0] != '.';
            at += sizeof *event + event->len;
        }
    }
    return news;
}

} // namespace

/// This object is never destroyed, because threads may outlive main(). Settings that they change afterwards
/// are lost.
SettingsKeeper &SettingsKeeper::shared() {
    static auto *keeper = new SettingsKeeper;
    return *keeper;
}

SettingsKeeper::SettingsKeeper() :
    _changed(eventfd(0, EFD_CLOEXEC | EFD_NONBLOCK)),
    _ending(eventfd(0, EFD_CLOEXEC)),
    _watch(inotify_init1(IN_CLOEXEC | IN_NONBLOCK)) {
    (void)createPrivateFolder(settingsFolder()); // a failure is reported when something has to be written
    watchFolder();
    _thread = std::thread([this] { run(); });
    std::atexit([] { shared().end(); });
}

std::shared_ptr<SettingsStore> SettingsKeeper::store(const QString &domain) {
    const std::lock_guard lock(_lock);
    std::shared_ptr<SettingsStore> &store = _stores[domain];
    if (!store)
        store = std::make_shared<SettingsStore>(domain, [this] { eventfd_write(_changed, 1); });
    return store;
}

/// Called repeatedly, because the folder may have been removed and created again.
void SettingsKeeper::watchFolder() const {
    inotify_add_watch(_watch, QFile::encodeName(settingsFolder()), IN_CLOSE_WRITE | IN_MOVE | IN_DELETE);
}

void SettingsKeeper::run() {
    const CrashStack stack;
    pollfd events[] = {{_ending, POLLIN, 0}, {_changed, POLLIN, 0}, {_watch, POLLIN, 0}};
    bool failed = false;
    bool ending = false;
    while (!ending) {
        const bool retry = poll(events, std::size(events), failed ? RetryTime : -1) == 0;
        ending = poll(events, 1, GatherTime) > 0;
        eventfd_t count = 0;
        eventfd_read(_changed, &count);
        if (hasNews(_watch) || count > 0 || retry || ending)
            failed = !synchronizeAll();
        watchFolder();
    }
}

bool SettingsKeeper::synchronizeAll() {
    std::unique_lock lock(_lock);
    const QList<std::shared_ptr<SettingsStore>> stores = _stores.values();
    lock.unlock();
    bool done = true;
    for (const std::shared_ptr<SettingsStore> &store : stores)
        done &= store->synchronize().has_value();
    return done;
}

void SettingsKeeper::end() {
    eventfd_write(_ending, 1);
    _thread.join();
}

} // namespace platform
