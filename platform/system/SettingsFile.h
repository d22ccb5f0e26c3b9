#pragma once

#include "platform/base/Result.h"

#include <QVariantMap>

namespace platform {

/// The property list of one domain of settings. Several programs can change it at once, and it is complete
/// whenever it is read.
class SettingsFile {
public:
    explicit SettingsFile(const QString &domain);

    /// Returns the settings, which are empty if the file is missing.
    Result<QVariantMap> read() const;

    /// Changes single keys and returns the new content of the file. An invalid value removes its key. A
    /// damaged file is kept under another name, and written again from the known values.
    Result<QVariantMap> change(const QVariantMap &changes, const QVariantMap &known) const;

    Result<QVariantMap> remove() const;

    const QString &path() const { return _path; }

private:
    Result<QVariantMap> keepDamaged() const;

    QString _path;
};

} // namespace platform
