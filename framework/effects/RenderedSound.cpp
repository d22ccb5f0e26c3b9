#include "framework/effects/RenderedSound.h"

#include "framework/dsp/QMFFT.h"
#include "framework/model/QMDataFragment.h"
#include "framework/model/QMSound.h"
#include "framework/services/QMProcessing.h"
#include "framework/sources/QMAudioConverter.h"
#include "platform/base/Errors.h"
#include "platform/events/Threads.h"

#include <algorithm>
#include <atomic>
#include <bit>
#include <mutex>
#include <thread>

using platform::Error;
using platform::Result;

/// Returns the number of frames in a part: a multiple of all block sizes of effects, so that the blocks don't
/// move. Sounds with many channels have shorter parts, because each core holds one in memory.
static int64_t partFrames(const QMSoundQuality &quality) {
    return std::clamp<int64_t>((4 << 20) / std::bit_ceil(unsigned(quality.sample())), 1 << QMFFT::MostLogSize,
                               1 << 20);
}

using Fragment = std::shared_ptr<const QMDataFragment>;

namespace {

/// Renders one part after another.
class Worker {
public:
    Worker(const std::shared_ptr<QMEffectSource> &effect, const QMSoundQuality &quality) :
        _effect(effect),
        _source(QMAudioConverter::convertedTo(quality.format(), effect)),
        _quality(quality),
        _block(quality.format(), partFrames(quality)) {
        _source->start();
        _first = _effect->currentPos();
    }
    ~Worker() { _source->stop(); }

    /// Start counts from the first frame of the source.
    Result<Fragment> render(int64_t start, int64_t frames) try {
        const int64_t context = std::min(start, _effect->context(_quality.rate()));
        const int64_t place = start - context;
        _source->jumpTo(_effect->reverses() ? _first - place : _first + place);
        _source->retrieveAll(_block.buffers(), context);
        const int64_t came = _source->retrieveAll(_block.buffers(), frames);
        if (const std::optional<Error> error = _source->error())
            return *error;
        return QMDataFragment::store(_quality, _block.buffers().samples<std::byte>(0), came);
    } catch (const QMStorageError &error) {
        return platform::errorWithText(error.what());
    }

private:
    const std::shared_ptr<QMEffectSource> _effect;
    const std::shared_ptr<QMAudioSource> _source; ///< the effect, converted to the wanted quality
    const QMSoundQuality _quality;
    const platform::AudioBlock _block;
    int64_t _first;
};

/// The parts of a sound, which workers take in their order.
class Parts {
public:
    Parts(int64_t length, const QMSoundQuality &quality, QMProcessing &task) :
        _length(length),
        _quality(quality),
        _frames(partFrames(quality)),
        _task(task),
        _done(size_t((length + _frames - 1) / _frames)) {}

    int count() const { return int(_done.size()); }

    /// Called on several threads at once.
    void workWith(Worker &worker) {
        for (int part = _next++; part < count(); part = _next++) {
            const int64_t start = part * _frames;
            Result<Fragment> fragment = worker.render(start, std::min(_frames, _length - start));
            if (!fragment)
                fail(fragment.error());
            else if (_task.progressTask(double(part) / count()))
                fail(Error::cancelled());
            else
                _done[size_t(part)] = std::move(*fragment);
        }
    }

    Result<QMSoundData> joined() const {
        if (_error)
            return *_error;
        return QMSoundData(_quality, _done);
    }

private:
    /// Keeps only the first error.
    void fail(const Error &error) {
        const std::lock_guard lock(_mutex);
        if (!_error)
            _error = error;
        _next = count();
    }

    const int64_t _length;
    const QMSoundQuality _quality;
    const int64_t _frames; ///< in a part
    QMProcessing &_task;
    std::vector<Fragment> _done;
    std::atomic<int> _next = 0;
    std::mutex _mutex;
    std::optional<Error> _error;
};

} // namespace

static std::vector<std::shared_ptr<QMEffectSource>> othersLike(const QMEffectSource &source, int number) {
    std::vector<std::shared_ptr<QMEffectSource>> others;
    for (int i = 0; i < number; i++)
        if (const auto other = source.another())
            others.push_back(other);
    return others;
}

Result<QMSoundData> renderedSound(QMEffectSource &source,
                                  const std::function<void(QMEffectSource &)> &prepare,
                                  const QMSoundQuality &quality, QMProcessing &task) {
    prepare(source);
    Parts parts(source.approximateFrames(), quality, task);
    const int cores = std::min(parts.count(), int(std::thread::hardware_concurrency()));
    const auto others = othersLike(source, parts.count() > 1 ? cores : 0);
    if (others.empty()) {
        const auto sound = QMSound::soundFromSource(source.shared_from_this(), quality, &task);
        if (!sound)
            return sound.error();
        return (*sound)->data();
    }
    platform::parallel(int(others.size()), [&](int index) {
        const auto &other = others[size_t(index)];
        prepare(*other);
        Worker worker(other, quality);
        parts.workWith(worker);
    });
    return parts.joined();
}
