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
                _fragments.push_back(fragment);
    }

    /// Returns the first error.
    QString run() {
        platform::parallel(mostWorkers(), [this](int) { work(); });
        return _failure;
    }

private:
    void work() {
        for (size_t i = _next++; i < _fragments.size(); i = _next++) {
            if (_fragments[i].expired())
                continue;
            places().acquire();
            const auto leave = qScopeGuard([] { places().release(); });
            try {
                if (const auto fragment = _fragments[i].lock())
                    fragment->keep();
            } catch (const QMStorageError &error) {
                const std::lock_guard lock(_mutex);
                if (_failure.isEmpty())
                    _failure = error.what();
            }
        }
    }

    std::vector<std::weak_ptr<const QMDataFragment>> _fragments;
    std::atomic<size_t> _next = 0;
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
