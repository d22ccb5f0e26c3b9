#include "framework/model/QMDataFragment.h"

#include "framework/base/Zeros.h"
#include "framework/model/CTempFile.h"
#include "framework/model/QMTempSpace.h"
#include "platform/base/Log.h"
#include "platform/system/UserDefaults.h"

#include <algorithm>
#include <atomic>
#include <cstring>
#include <new>
#include <sys/mman.h>

namespace {

std::atomic<int64_t> memoryInUse = 0;

/// Large blocks are mapped directly, so that they are returned to the system at once, whatever the state of
/// the heap is.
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
    QMRAMDataFragment(const QMSoundQuality &quality, std::unique_ptr<const Memory> samples, int64_t frames) :
        QMDataFragment(QMSummary(quality, samples->bytes(), frames), frames), _memory(std::move(samples)) {}
    void readData(void *to, int64_t offset, int64_t bytes) const override {
        std::memcpy(to, _memory->bytes() + offset, size_t(bytes));
    }

private:
    const std::unique_ptr<const Memory> _memory;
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

/// Silence of any length, which takes no space.
class QMSilentDataFragment : public QMDataFragment {
public:
    QMSilentDataFragment(const QMSoundQuality &quality, const void *zeros, int64_t frames) :
        QMDataFragment(QMSummary(quality, zeros, frames), frames) {}
    void readData(void *to, int64_t, int64_t bytes) const override { std::memset(to, 0, size_t(bytes)); }
};

/// Returns how many bytes of memory the user's limit leaves.
static int64_t freeMemory() {
    const int64_t budget = platform::UserDefaults::standard().integer("QMMaxRAMUsage") << 20;
    return std::max<int64_t>(budget - memoryInUse, 0);
}

/// Returns null if the user's limit or that of the system is reached.
static std::unique_ptr<Memory> memoryFor(int64_t bytes) {
    if (bytes >= freeMemory())
        return nullptr;
    try {
        return std::make_unique<Memory>(bytes);
    } catch (const std::bad_alloc &) {
        qCInfo(platform::logger) << "No memory for a sound, so it goes to disk: is QMMaxRAMUsage too high?";
        return nullptr;
    }
}

std::shared_ptr<const QMDataFragment> QMDataFragment::store(const QMSoundQuality &quality, int64_t frames,
                                                            const Fill &fill) {
    const int64_t bytes = frames * quality.sample();
    if (std::unique_ptr<Memory> memory = memoryFor(bytes)) {
        fill(memory->bytes());
        if (areZeros(memory->bytes(), bytes))
            return std::make_shared<const QMSilentDataFragment>(quality, memory->bytes(), frames);
        return std::make_shared<const QMRAMDataFragment>(quality, std::move(memory), frames);
    }
    const auto samples = std::make_unique_for_overwrite<std::byte[]>(size_t(bytes));
    fill(samples.get());
    return store(quality, samples.get(), frames);
}

std::shared_ptr<const QMDataFragment> QMDataFragment::store(const QMSoundQuality &quality,
                                                            const void *samples, int64_t frames) {
    const int64_t bytes = frames * quality.sample();
    if (areZeros(samples, bytes))
        return std::make_shared<const QMSilentDataFragment>(quality, samples, frames);
    std::unique_ptr<Memory> memory = memoryFor(bytes);
    if (!memory)
        return std::make_shared<const QMDiskDataFragment>(quality, samples, frames);
    std::memcpy(memory->bytes(), samples, size_t(bytes));
    return std::make_shared<const QMRAMDataFragment>(quality, std::move(memory), frames);
}

void QMDataFragment::checkSpace(int64_t bytes, int64_t reserve) {
    if (const int64_t onDisk = bytes - freeMemory(); onDisk > 0)
        CTempFile().CheckSpace(onDisk, reserve);
}
