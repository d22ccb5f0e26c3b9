#pragma once

#include "platform/base/FourChars.h"

#include <QByteArray>
#include <QString>
#include <optional>

/// The resource fork of a file: data with types and numbers that old Mac programs stored beside its normal
/// content. On other systems it is in a file or an attribute of its own, and easily gets lost.
class ResourceFork {
public:
    /// Returns the fork of a file. It is empty if the file has none, or has lost it.
    static ResourceFork of(const QString &path);
    ResourceFork() = default;
    explicit ResourceFork(const QByteArray &bytes) : _bytes(bytes) {}

    bool isEmpty() const { return _bytes.isEmpty(); }
    std::optional<QByteArray> resource(uint32_t type, int16_t number) const;
    /// Returns a resource of the type 'STR '.
    QString string(int16_t number) const;

private:
    QByteArray _bytes;
};
