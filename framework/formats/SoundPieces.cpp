/*
 * Splits a sound into fragments of equal length and decodes them on several threads, each with a
 * decoder of its own. The threads claim rows of neighbouring fragments from a shared counter until
 * none are left, and put each fragment at its index, so the order in which they finish doesn't
 * matter. One failure or a cancelled task stops them all, and the caller gets no value.
 */
#include "framework/formats/SoundPieces.h"

#include "framework/model/PackedFragment.h"
#include "framework/services/QMProcessing.h"
#include "platform/base/Log.h"
#include "platform/events/Threads.h"

#include <QThread>
#include <algorithm>
#include <atomic>

namespace {

constexpr int64_t FragmentBytes = 4 << 20; ///< of floats
/// With fewer, decoding is faster than opening the file several times.
constexpr int64_t LeastFragments = 2;
constexpr int64_t MostInRow = 8; ///< fragments that one decoder reads before it moves to another place

/// Assigns rows of fragments to threads, and collects the decoded ones.
class Decoding {
public:
    Decoding(const SoundPieces &sound, QMProcessing &task) :
        _sound(sound),
        _task(task),
        _fragmentFrames(FragmentBytes / 4 / sound.quality.channels()),
        _fragments(size_t((sound.frames + _fragmentFrames - 1) / _fragmentFrames)),
        _inRow(std::clamp<int64_t>(count() / (4 * QThread::idealThreadCount()), 1, MostInRow)) {}

    std::optional<QMSoundData> run() {
        if (count() < LeastFragments)
            return {};
        platform::parallel(int(std::min<int64_t>(QThread::idealThreadCount(), count())),
                           [this](int) { decodeRows(); });
        if (_stopped) {
            if (!_task.cancelled())
                qCInfo(platform::logger) << "A piece could not be decoded, so the file is read in one go.";
            return {};
        }
        return QMSoundData({_sound.quality.rate(), 4, _sound.quality.channels()}, _fragments);
    }

private:
    int64_t count() const { return int64_t(_fragments.size()); }
    // The limit shortens the last fragment to the frames that remain, and makes the end of the
    // sound a valid end of a row.
    int64_t startOf(int64_t fragment) const { return std::min(fragment * _fragmentFrames, _sound.frames); }

    void decodeRows() {
        const std::unique_ptr<PieceDecoder> decoder = _sound.createDecoder();
        // The atomic addition gives each row to one thread only, so the fragments can be written
        // without a lock.
        for (int64_t first = 0; !_stopped && (first = _next.fetch_add(_inRow)) < count();) {
            const int64_t last = std::min(first + _inRow, count());
            if (!decoder || !decoder->seek(startOf(first), startOf(last)) ||
                !decodeRow(*decoder, first, last))
                _stopped = true;
        }
    }

    bool decodeRow(PieceDecoder &decoder, int64_t first, int64_t end) {
        bool isRead = true;
        for (int64_t index = first; index < end && isRead && !_stopped; index++) {
            const int64_t frames = startOf(index + 1) - startOf(index);
            const auto read = [&](std::byte *to) { isRead = decoder.read(to, frames); };
            // The result of the decoder gets out through isRead, which the callback sets while the
            // fragment is being filled.
            _fragments[size_t(index)] = PackedFragment::store(_sound.quality, frames, read);
            if (_task.progressTask(double(++_done) / double(count())))
                return false;
        }
        return isRead;
    }

    const SoundPieces &_sound;
    QMProcessing &_task;
    // This must stay before the fragments, and they before the row length, because members are
    // initialized in this order and each is computed from the one before.
    const int64_t _fragmentFrames;
    std::vector<std::shared_ptr<const QMDataFragment>> _fragments;
    const int64_t _inRow;
    std::atomic<int64_t> _next = 0, _done = 0;
    std::atomic<bool> _stopped = false;
};

} // namespace

std::optional<QMSoundData> SoundPieces::decode(QMProcessing &task) const {
    return Decoding(*this, task).run();
}
