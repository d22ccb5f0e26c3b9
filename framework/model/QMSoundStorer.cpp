#include "framework/model/QMSoundStorer.h"

#include "framework/model/QMDataFragment.h"

#include <algorithm>
#include <utility>

static constexpr int64_t BlockBytes = 4 << 20;
static constexpr size_t BlocksInWork = 6;

QMSoundStorer::QMSoundStorer(const QMSoundQuality &quality) : _quality(quality) {}

QMSoundStorer::~QMSoundStorer() {
    for (const auto &block : _blocks)
        if (block->frames > 0)
            block->done.wait();
}

int64_t QMSoundStorer::capacity() const { return std::max<int64_t>(BlockBytes / _quality.sample(), 1); }

const platform::AudioBuffers &QMSoundStorer::buffers() {
    if (_next == _blocks.size()) {
        _blocks.push_back(std::make_unique<Block>());
        _blocks.back()->samples = platform::AudioBlock(_quality.format(), capacity());
    }
    collect(*_blocks[_next]);
    return _blocks[_next]->samples.buffers();
}

void QMSoundStorer::add(int64_t frames) {
    if (frames == 0)
        return;
    Block &block = *_blocks[_next];
    block.frames = frames;
    block.done = platform::Completion();
    platform::async([&block, quality = _quality] {
        try {
            block.stored =
                QMDataFragment::store(quality, block.samples.buffers().samples<std::byte>(0), block.frames);
        } catch (...) {
            block.failure = std::current_exception();
        }
        block.done.finish();
    });
    _next = (_next + 1) % BlocksInWork;
}

/// Collects the stored fragment of a block, so that the block can be filled again.
void QMSoundStorer::collect(Block &block) {
    if (block.frames == 0)
        return;
    block.done.wait();
    block.frames = 0;
    if (const std::exception_ptr failure = std::exchange(block.failure, nullptr))
        std::rethrow_exception(failure);
    _fragments.push_back(std::move(block.stored));
}

QMSoundData QMSoundStorer::finish() {
    for (size_t i = 0; i < _blocks.size(); i++)
        collect(*_blocks[(_next + i) % _blocks.size()]);
    return QMSoundData(_quality, std::exchange(_fragments, {}));
}
