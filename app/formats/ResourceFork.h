#pragma once

#include "platform/base/FourChars.h"

#include <QByteArray>
#include <QString>
#include <optional>

/// What old programs of the Mac kept beside the bytes of a file: pieces of data by type and number. Elsewhere
/// it lies in a file or an attribute of its own, and is easily lost.
class ResourceFork {
public:
    /// Empty: the file has none, or none any more.
    static ResourceFork of(const QString &path);
    ResourceFork() = default;
    explicit ResourceFork(const QByteArray &bytes) : _bytes(bytes) {}

    bool isEmpty() const { return _bytes.isEmpty(); }
    std::optional<QByteArray> resource(uint32_t type, int16_t number) const;
    /// A resource of the type 'STR '.
    QString string(int16_t number) const;

private:
    QByteArray _bytes;
};
