#pragma once

#include "platform/base/Result.h"

#include <QVariantMap>

namespace platform {

/// The property list of one domain of settings, which several programs change at once. Readers find it whole
/// at any time.
class SettingsFile {
public:
    explicit SettingsFile(const QString &domain);

    /// A file that is missing holds nothing.
    Result<QVariantMap> read() const;

    /// Changes single keys and answers what the file holds then. A value that is not valid removes its key.
    /// When the file is damaged it is kept under another name, and written anew from what is known of it.
    Result<QVariantMap> change(const QVariantMap &changes, const QVariantMap &known) const;

    Result<QVariantMap> remove() const;

    const QString &path() const { return _path; }

private:
    Result<QVariantMap> keepDamaged() const;

    QString _path;
};

} // namespace platform
