#include "framework/model/SampleKeeping.h"

#include "framework/model/QMDataFragment.h"
#include "framework/model/QMSoundData.h"
#include "platform/events/Threads.h"

#include <QScopeGuard>
#include <QThread>
#include <atomic>
#include <mutex>
#include <semaphore>

namespace {

/// Uses half of the cores, so that the others are free for the user's work.
int mostWorkers() { return std::max(1, QThread::idealThreadCount() / 2); }

/// Limits how many fragments are copied at the same time, whatever the number of sounds is.
std::counting_semaphore<> &places() {
    static std::counting_semaphore<> places(mostWorkers());
    return places;
}

class Keeping {
public:
    explicit Keeping(const std::vector<QMSoundData> &sounds) {
        for (const QMSoundData &sound : sounds)
            for (const auto &fragment : sound.fragments())
                _entries.push_back({fragment});
    }

    /// Returns the first error. If there is no space for all, gives up the copies, since the files must stay
    /// as they are anyway.
    QString run() {
        platform::parallel(mostWorkers(), [this](int) { work(); });
        if (_isFull)
            for (const Entry &entry : _entries)
                if (const auto fragment = entry.fragment.lock(); fragment && entry.giveUp)
                    entry.giveUp();
        return _failure;
    }

private:
    struct Entry {
        std::weak_ptr<const QMDataFragment> fragment;
        std::function<void()> giveUp = {}; ///< empty if it has no copy
    };

    void work() {
        for (size_t i = _next++; i < _entries.size(); i = _next++) {
            if (_entries[i].fragment.expired())
                continue;
            places().acquire();
            const auto leave = qScopeGuard([] { places().release(); });
            if (const auto fragment = _entries[i].fragment.lock())
                keep(*fragment, _entries[i].giveUp);
        }
    }

    void keep(const QMDataFragment &fragment, std::function<void()> &giveUp) {
        try {
            if (_isFull)
                fragment.summary(); // so that waveforms can still be drawn
            else
                giveUp = fragment.keep();
        } catch (const QMNoRoomError &error) {
            _isFull = true;
            noteFailure(error);
        } catch (const QMStorageError &error) {
            noteFailure(error);
        }
    }

    void noteFailure(const QMStorageError &error) {
        const std::lock_guard lock(_mutex);
        if (_failure.isEmpty())
            _failure = error.what();
    }

    std::vector<Entry> _entries;
    std::atomic<size_t> _next = 0;
    std::atomic<bool> _isFull = false;
    std::mutex _mutex; ///< guards _failure
    QString _failure;
};

} // namespace

void keepSamples(const std::vector<QMSoundData> &sounds,
                 const std::function<void(const QString &why)> &failed) {
    platform::async([keeping = std::make_shared<Keeping>(sounds), failed] {
        if (const QString why = keeping->run(); !why.isEmpty())
            platform::inMainAsync([=] { failed(why); });
    });
}
