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

    /// What lies in it.
    struct Disc {
        int64_t sectors = 0; ///< that it has room for; 0 where that can't be told
        bool isUsed = false;
        bool canBeErased = false;
    };
    Disc disc() const;
    /// Takes a minute, and can't be cancelled.
    platform::Result<> erase(QMProcessing &task) const;
    /// Writes a disc from a table of contents.
    platform::Result<> write(const QString &contents, QMProcessing &task) const;
    /// Copies the sound of the disc into a file, as many bytes as there should be: samples without a header,
    /// the high byte first.
    platform::Result<> read(const QString &path, int64_t bytes, QMProcessing &task) const;
    void eject() const;
};
