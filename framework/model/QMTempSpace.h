#pragma once

#include <cstdint>
#include <memory>

class CTempFile;

/// Space in temporary files, for samples that don't fit into memory. Thread-safe.
class QMTempSpace {
public:
    /// Throws a QMStorageError if there is no space.
    explicit QMTempSpace(int64_t size);
    /// Frees the space. An empty file is deleted.
    ~QMTempSpace();
    QMTempSpace(const QMTempSpace &) = delete;
    QMTempSpace &operator=(const QMTempSpace &) = delete;

    /// Both throw a QMStorageError.
    /// Writes as many bytes as the space has, and leaves enough free on the disk for a recording to go on
    /// while other work fails and gives its space back.
    void write(const void *from) const;
    void read(void *to, int64_t offset, int64_t bytes) const;

private:
    struct File;
    struct Files;
    static Files &files();

    std::shared_ptr<File> _file;
    int64_t _offset = 0;
    const int64_t _size;
};
