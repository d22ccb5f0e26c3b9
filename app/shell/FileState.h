#pragma once

#include <QString>
#include <utility>

/// Identifies a file and its last change. Two states differ if another program has changed or replaced the
/// file in between.
struct FileState {
    quint64 device = 0;
    quint64 file = 0; ///< 0 if there is no file
    qint64 size = 0;
    qint64 nanoseconds = 0;

    static FileState of(const QString &path);
    bool exists() const { return file != 0; }
    using Id = std::pair<quint64, quint64>;
    Id id() const { return {device, file}; }
    bool isSameFile(const FileState &other) const { return exists() && id() == other.id(); }
    bool operator==(const FileState &) const = default;
};
