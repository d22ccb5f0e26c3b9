#include "framework/model/QMTempSpace.h"

#include "framework/model/CTempFile.h"

#include <map>
#include <mutex>
#include <optional>
#include <vector>

static constexpr int64_t LargestFile = 153'600'000;

/// A temporary file, and the free parts of it.
struct QMTempSpace::File {
    CTempFile file;
    int64_t end = 0;
    std::map<int64_t, int64_t> gaps; // by their positions; they adjoin neither each other nor the end

    std::optional<int64_t> take(int64_t size) {
        for (auto gap = gaps.begin(); gap != gaps.end(); ++gap) {
            const auto [start, length] = *gap;
            if (length < size)
                continue;
            gaps.erase(gap);
            if (length > size)
                gaps[start + size] = length - size;
            return start;
        }
        if (end > 0 && end + size > LargestFile)
            return {};
        end += size;
        return end - size;
    }

    void giveBack(int64_t start, int64_t length) {
        const auto next = gaps.lower_bound(start);
        if (next != gaps.end() && next->first == start + length) {
            length += next->second;
            gaps.erase(next);
        }
        const auto previous = gaps.lower_bound(start);
        if (previous != gaps.begin() && std::prev(previous)->first + std::prev(previous)->second == start) {
            start = std::prev(previous)->first;
            length += std::prev(previous)->second;
            gaps.erase(std::prev(previous));
        }
        if (start + length == end)
            end = start;
        else
            gaps[start] = length;
    }
};

struct QMTempSpace::Files {
    std::mutex mutex; // guards the following members, and the free parts of each file
    std::vector<std::shared_ptr<File>> files;
};

QMTempSpace::Files &QMTempSpace::files() {
    static auto *files = new Files; // never destroyed, because sounds may exist until the very end
    return *files;
}

QMTempSpace::QMTempSpace(int64_t size) : _size(size) {
    Files &all = files();
    const std::lock_guard lock(all.mutex);
    for (const std::shared_ptr<File> &file : all.files) {
        if (const std::optional<int64_t> offset = file->take(size)) {
            _file = file;
            _offset = *offset;
            return;
        }
    }
    _file = std::make_shared<File>();
    all.files.push_back(_file);
    _offset = *_file->take(size);
}

QMTempSpace::~QMTempSpace() {
    Files &all = files();
    const std::lock_guard lock(all.mutex);
    _file->giveBack(_offset, _size);
    if (_file->end == 0)
        std::erase(all.files, _file);
}

void QMTempSpace::write(const void *from) const {
    _file->file.CheckSpace(_size);
    _file->file.Store(from, _offset, _size);
}

void QMTempSpace::read(void *to, int64_t offset, int64_t bytes) const {
    _file->file.Load(to, _offset + offset, bytes);
}
