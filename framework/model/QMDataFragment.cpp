#include "framework/model/QMDataFragment.h"

#include <QCoreApplication>
#include <atomic>
#include <cassert>
#include <cstring>
#include <sys/mman.h>

namespace {

std::atomic<int64_t> memoryInUse = 0;

/// Memory that goes back to the system as soon as it is free, however the heap looks.
class Memory {
public:
    explicit Memory(int64_t size) : _size(size) {
        void *pages = mmap(nullptr, size_t(size), PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
        if (pages == MAP_FAILED)
            throw QMStorageError(QCoreApplication::translate("QMDataFragment", "Not enough memory."));
        madvise(pages, size_t(size), MADV_HUGEPAGE);
        _bytes = static_cast<std::byte *>(pages);
        memoryInUse += size;
    }
    ~Memory() {
        munmap(_bytes, size_t(_size));
        memoryInUse -= _size;
    }
    Memory(const Memory &) = delete;
    Memory &operator=(const Memory &) = delete;

    std::byte *bytes() const { return _bytes; }

private:
    std::byte *_bytes;
    int64_t _size;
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

std::shared_ptr<const QMDataFragment> QMDataFragment::store(const QMSoundQuality &quality,
                                                            const void *samples, int64_t frames) {
    return std::make_shared<const QMRAMDataFragment>(quality, samples, frames);
}
