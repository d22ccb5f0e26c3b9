#include "framework/model/QMDataFragment.h"

#include "framework/model/QMTempSpace.h"
#include "platform/base/Log.h"
#include "platform/system/UserDefaults.h"

#include <atomic>
#include <cstring>
#include <new>
#include <sys/mman.h>

namespace {

std::atomic<int64_t> memoryInUse = 0;

/// Big blocks come from the system and go back to it as soon as they are free, however the heap looks.
class Memory {
public:
    explicit Memory(int64_t size) : _size(size), _mapped(size >= 1 << 20) {
        if (_mapped) {
            void *pages =
                mmap(nullptr, size_t(size), PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
            if (pages == MAP_FAILED)
                throw std::bad_alloc();
            madvise(pages, size_t(size), MADV_HUGEPAGE);
            _bytes = static_cast<std::byte *>(pages);
        } else {
            _bytes = new std::byte[size_t(size)];
        }
        memoryInUse += size;
    }
    ~Memory() {
        if (_mapped)
            munmap(_bytes, size_t(_size));
        else
            delete[] _bytes;
        memoryInUse -= _size;
    }
    Memory(const Memory &) = delete;
    Memory &operator=(const Memory &) = delete;

    std::byte *bytes() const { return _bytes; }

private:
    std::byte *_bytes;
    const int64_t _size;
    const bool _mapped;
};

} // namespace

class QMRAMDataFragment : public QMDataFragment {
public:
    QMRAMDataFragment(const QMSoundQuality &quality, const void *samples, int64_t frames) :
        QMDataFragment(QMSummary(quality, samples, frames), frames), _memory(frames * quality.sample()) {
        std::memcpy(_memory.bytes(), samples, size_t(frames * quality.sample()));
    }
    void readData(void *to, int64_t offset, int64_t bytes) const override {
        std::memcpy(to, _memory.bytes() + offset, size_t(bytes));
    }

private:
    const Memory _memory;
};

class QMDiskDataFragment : public QMDataFragment {
public:
    QMDiskDataFragment(const QMSoundQuality &quality, const void *samples, int64_t frames) :
        QMDataFragment(QMSummary(quality, samples, frames), frames), _space(frames * quality.sample()) {
        _space.write(samples);
    }
    void readData(void *to, int64_t offset, int64_t bytes) const override { _space.read(to, offset, bytes); }

private:
    const QMTempSpace _space;
};

std::shared_ptr<const QMDataFragment> QMDataFragment::store(const QMSoundQuality &quality,
                                                            const void *samples, int64_t frames) {
    const int64_t budget = platform::UserDefaults::standard().integer("QMMaxRAMUsage") << 20;
    if (memoryInUse + frames * quality.sample() < budget) {
        try {
            return std::make_shared<const QMRAMDataFragment>(quality, samples, frames);
        } catch (const std::bad_alloc &) {
            qCInfo(platform::logger)
                << "No memory for a sound, so it goes to disk: is QMMaxRAMUsage too high?";
        }
    }
    return std::make_shared<const QMDiskDataFragment>(quality, samples, frames);
}
