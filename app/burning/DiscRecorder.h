#pragma once

#include "platform/base/Result.h"

#include <QCoreApplication>
#include <vector>

class QMProcessing;

/// A drive that can write discs. The functions wait for it, so call them in the background.
class DiscRecorder {
    Q_DECLARE_TR_FUNCTIONS(DiscRecorder)
public:
    QString device; ///< such as "/dev/sr0"
    QString name;

    /// Returns the drives of this machine. If the program for writing discs isn't installed, there are none.
    static std::vector<DiscRecorder> all();

    /// The disc in the drive.
    struct Disc {
        int64_t sectors = 0; ///< its capacity; 0 if unknown
        bool isUsed = false;
        bool canBeErased = false;
    };
    Disc disc() const;
    /// Erases the disc. This takes a minute, and can't be cancelled.
    platform::Result<> erase(QMProcessing &task) const;
    /// Writes a disc with this table of contents.
    platform::Result<> write(const QString &contents, QMProcessing &task) const;
    /// Copies the sound of the disc to a file. `bytes` is the expected size. The file has samples without a
    /// header, with the high byte first.
    platform::Result<> read(const QString &path, int64_t bytes, QMProcessing &task) const;
    void eject() const;
};
