/*
 * Computes the columns of a sonogram on worker threads and collects them for display. show() keeps
 * what still fits, and start() gives the rest to a Job: first a quick version of missing columns
 * from one block each, then the whole ones. Workers put columns into the Job under its mutex, and
 * a delayed call on the main thread moves them to the State and calls `ready`. The State has no
 * lock, so show() and column() belong on the main thread.
 */
#include "app/analysis/SonogramColumns.h"

#include "app/analysis/SampleReader.h"
#include "framework/model/QMDataFragment.h"
#include "platform/events/Threads.h"

#include <algorithm>
#include <cmath>
#include <mutex>
#include <optional>

int SonogramSource::blocksPerColumn() const {
    // Places blocks at most half their length apart, so that they overlap: a step of 5000 with
    // blocks of 4096 frames gives 2.44, rounded up to 3.
    return std::max(1, int(std::ceil(2 * step / double(analysis.frames()))));
}

namespace {

class ColumnMaker {
public:
    ColumnMaker(const SonogramSource &source, const std::atomic<bool> &cancelled) :
        _source(source), _cancelled(cancelled), _reader(source.data), _bands(source.analysis) {}

    /// Makes a column. In a long sound this takes a while, so it ends early when cancelled.
    SonogramColumn make(int64_t index, int blocks) {
        const int64_t frames = _source.analysis.frames();
        const double distance = _source.step / blocks;
        for (int block = 0; block < blocks && !_cancelled; ++block) {
            const double middle = double(index) * _source.step + (block + 0.5) * distance;
            // May be negative near the start of the sound, where the reader gives silence: with a
            // step of 1000 and a single block of 4096 frames, column 0 starts at -1548.
            const auto start = std::llround(middle - double(frames) / 2);
            _bands.add(_reader.mixed(start, frames, int64_t(distance)));
        }
        return _bands.takeColumn();
    }

private:
    const SonogramSource &_source;
    const std::atomic<bool> &_cancelled;
    SampleReader _reader;
    SonogramBands _bands;
};

} // namespace

void makeColumns(const SonogramSource &source, const std::vector<int64_t> &columns, bool quickly,
                 const std::atomic<bool> &cancelled,
                 const std::function<void(int64_t, SonogramColumn &&)> &take) {
    const int blocks = quickly ? 1 : source.blocksPerColumn();
    // Neighbouring columns share a ColumnMaker and the samples that it has read.
    const auto part = size_t(std::clamp(32 / blocks, 4, 32));
    platform::parallel(int((columns.size() + part - 1) / part), [&](int index) {
        const size_t first = size_t(index) * part;
        ColumnMaker maker(source, cancelled);
        for (size_t i = first; i < std::min(first + part, columns.size()) && !cancelled; ++i) {
            try {
                // A column that was cancelled halfway is incomplete, so it is dropped.
                if (SonogramColumn column = maker.make(columns[i], blocks); !cancelled)
                    take(columns[i], std::move(column));
            } catch (const QMStorageError &) { // playing or saving the sound will tell the user
                // Something must be delivered, or each show() would try the column again.
                take(columns[i], SonogramColumn(size_t(source.analysis.rows), -300));
            }
        }
    });
}

/// Work that is cancelled when other columns are needed.
struct SonogramCollector::Job {
    std::atomic<bool> cancelled = false;
    std::mutex mutex; ///< guards the following members
    std::map<int64_t, Made> made;
    bool isAnnounced = false;
};

struct SonogramCollector::State {
    std::function<void()> ready;
    std::optional<SonogramSource> source;
    std::map<int64_t, Made> columns;
    std::shared_ptr<Job> job;

    void takeOver(Job &from) {
        const std::lock_guard lock(from.mutex);
        from.isAnnounced = false;
        for (auto &[index, made] : from.made)
            columns.insert_or_assign(index, std::move(made));
        from.made.clear();
    }
    void cancel() {
        if (job)
            job->cancelled = true;
    }
};

SonogramCollector::SonogramCollector(const std::function<void()> &ready) : _state(std::make_shared<State>()) {
    _state->ready = ready;
}

SonogramCollector::~SonogramCollector() { _state->cancel(); }

// Use the pointer at once: a later show() may erase the column, and a better version may replace
// it.
const SonogramColumn *SonogramCollector::column(int64_t index) const {
    const auto found = _state->columns.find(index);
    return found == _state->columns.end() ? nullptr : &found->second.column;
}

void SonogramCollector::show(const SonogramSource &source, const ColumnRange &visible) {
    State &state = *_state;
    const bool isSame =
        state.source && state.source->step == source.step && state.source->analysis == source.analysis;
    state.cancel();
    // Rescues columns that were finished but not announced yet, since the announcement of a
    // replaced job does nothing.
    if (isSame && state.job)
        state.takeOver(*state.job);
    if (!isSame) {
        state.source = source;
        state.columns.clear();
    }
    // As many columns again are kept on both sides: if 100 to 199 are visible, 0 to 299 stay.
    const int64_t near = visible.second - visible.first;
    std::erase_if(state.columns, [&](const auto &entry) {
        return entry.first < visible.first - near || entry.first >= visible.second + near;
    });
    start(visible);
}

void SonogramCollector::start(const ColumnRange &visible) {
    State &state = *_state;
    const auto job = state.job = std::make_shared<Job>();
    std::vector<int64_t> missing, rough;
    const bool isQuickEnough = state.source->blocksPerColumn() == 1;
    // If column 0 is whole, 1 is rough and 2 is unknown, `missing` gets 2, and `rough` gets 1 and
    // 2. Where one block is enough, `rough` stays empty.
    for (int64_t index = visible.first; index < visible.second; ++index) {
        const auto known = state.columns.find(index);
        if (known == state.columns.end())
            missing.push_back(index);
        if (!isQuickEnough && (known == state.columns.end() || !known->second.isWhole))
            rough.push_back(index);
    }
    if (missing.empty() && rough.empty())
        return;

    const auto announce = [weak = std::weak_ptr(_state), job] {
        const auto state = weak.lock();
        // The collector may be gone by now, or have a newer job.
        if (!state || state->job != job)
            return;
        state->takeOver(*job);
        state->ready();
    };
    const auto taker = [job, announce](bool isWhole) {
        return [job, announce, isWhole](int64_t index, SonogramColumn &&column) {
            constexpr double BetweenPictures = 0.03; // in seconds
            const std::lock_guard lock(job->mutex);
            job->made.insert_or_assign(index, Made{std::move(column), isWhole});
            // Only the first column after an announcement starts the timer. Others made within the
            // 0.03 s go along with it.
            if (!std::exchange(job->isAnnounced, true))
                platform::inMainAfter(BetweenPictures, announce);
        };
    };
    // The worker has its own copy of the source and leaves the State to the main thread.
    platform::async([source = *state.source, job, taker, missing, rough, isQuickEnough] {
        makeColumns(source, missing, true, job->cancelled, taker(isQuickEnough));
        makeColumns(source, rough, false, job->cancelled, taker(true));
    });
}
