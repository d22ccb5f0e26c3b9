#pragma once

#include <cstdint>
#include <memory>

class CTempFile;

/// Room in temporary files, for samples that find none in memory. Any thread.
class QMTempSpace {
public:
    /// Throws a QMStorageError when there is none.
    explicit QMTempSpace(int64_t size);
    /// Gives it back. A file that is empty goes.
    ~QMTempSpace();
    QMTempSpace(const QMTempSpace &) = delete;
    QMTempSpace &operator=(const QMTempSpace &) = delete;

    /// Both throw a QMStorageError.
    void write(const void *from) const; ///< all of it
    void read(void *to, int64_t offset, int64_t bytes) const;

private:
    struct File;
    struct Files;
    static Files &files();

    std::shared_ptr<File> _file;
    int64_t _offset = 0;
    const int64_t _size;
};
