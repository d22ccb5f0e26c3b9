#include "framework/model/SampleKeeping.h"

#include "framework/model/QMDataFragment.h"
#include "framework/model/QMSoundData.h"
#include "platform/events/Threads.h"

#include <QThread>
#include <atomic>
#include <mutex>

namespace {

using Fragments = std::vector<std::weak_ptr<const QMDataFragment>>;

/// Bytes that copies leave free on the disk, which is enough to record for an hour.
constexpr int64_t Reserve = int64_t(3) << 29;

/// Calls a function for all fragments that still exist, and returns the first error. Uses half of the cores,
/// so that the others are free for the user's work.
QString forEach(const Fragments &fragments, const std::function<void(const QMDataFragment &)> &function) {
    std::atomic<size_t> next = 0;
    std::mutex mutex; // guards failure
    QString failure;
    platform::parallel(std::max(1, QThread::idealThreadCount() / 2), [&](int) {
        for (size_t i = next++; i < fragments.size(); i = next++)
            try {
                if (const auto fragment = fragments[i].lock())
                    function(*fragment);
            } catch (const QMStorageError &error) {
                const std::lock_guard lock(mutex);
                if (failure.isEmpty())
                    failure = error.what();
            }
    });
    return failure;
}

/// Returns the first error. A copy of a part would be of no use, since the file must stay as it is anyway.
QString keepAll(const Fragments &fragments) try {
    int64_t bytes = 0;
    for (const auto &each : fragments)
        if (const auto fragment = each.lock())
            bytes += fragment->bytesToKeep();
    QMDataFragment::checkSpace(bytes, Reserve);
    return forEach(fragments, [](const QMDataFragment &fragment) { fragment.keep(); });
} catch (const QMStorageError &error) {
    // Waveforms can still be drawn.
    forEach(fragments, [](const QMDataFragment &fragment) { fragment.summary(); });
    return error.what();
}

} // namespace

void keepSamples(const std::vector<QMSoundData> &sounds,
                 const std::function<void(const QString &why)> &failed) {
    Fragments fragments;
    for (const QMSoundData &sound : sounds)
        for (const auto &fragment : sound.fragments())
            fragments.push_back(fragment);
    static platform::SerialQueue queue; // each sound finds the space that others have left
    queue.async([fragments, failed] {
        if (const QString why = keepAll(fragments); !why.isEmpty())
            platform::inMainAsync([=] { failed(why); });
    });
}
