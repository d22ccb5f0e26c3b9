#pragma once

#include "platform/base/Result.h"

#include <QCoreApplication>
#include <vector>

class QMProcessing;

/// A drive that writes discs. Functions wait for it, so they are for the background.
class DiscRecorder {
    Q_DECLARE_TR_FUNCTIONS(DiscRecorder)
public:
    QString device; ///< "/dev/sr0"
    QString name;

    /// Those that this machine has. None also where the program is missing that writes.
    static std::vector<DiscRecorder> all();

    /// Sectors that the disc in it has room for; 0 where that can't be told.
    int64_t room() const;
    /// Writes a disc from a table of contents, and ejects it.
    platform::Result<> write(const QString &contents, QMProcessing &task) const;
};
