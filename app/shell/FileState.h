#pragma once

#include <QString>
#include <utility>

/// Which file a path leads to, and what was written there last. Differs as soon as another program has
/// changed or replaced the file.
struct FileState {
    quint64 device = 0;
    quint64 file = 0; ///< 0: there is none
    qint64 size = 0;
    qint64 nanoseconds = 0;

    static FileState of(const QString &path);
    bool exists() const { return file != 0; }
    using Id = std::pair<quint64, quint64>;
    Id id() const { return {device, file}; }
    bool isSameFile(const FileState &other) const { return exists() && id() == other.id(); }
    bool operator==(const FileState &) const = default;
};
