#pragma once

#include <QString>

/// Which file a path leads to, and what was written there last. Differs as soon as another program has
/// changed or replaced the file.
struct FileState {
    quint64 device = 0;
    quint64 file = 0; ///< 0: there is none
    qint64 size = 0;
    qint64 nanoseconds = 0;

    static FileState of(const QString &path);
    bool exists() const { return file != 0; }
    bool isSameFile(const FileState &other) const {
        return exists() && device == other.device && file == other.file;
    }
    bool operator==(const FileState &) const = default;
};
