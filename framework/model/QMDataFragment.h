#pragma once

#include "framework/model/QMSummary.h"

#include <QString>
#include <functional>
#include <memory>
#include <stdexcept>

/// Samples can't be stored or read: the disk is full, or gone. Its text is for the user.
class QMStorageError : public std::runtime_error {
public:
    explicit QMStorageError(const QString &text) : std::runtime_error(text.toStdString()) {}
};

/// A stretch of interleaved frames that never change. Sounds share it, and whoever lets go of it last frees
/// its storage.
class QMDataFragment {
public:
    virtual ~QMDataFragment() = default;
    QMDataFragment(const QMDataFragment &) = delete;
    QMDataFragment &operator=(const QMDataFragment &) = delete;

    /// Stores frames in memory as far as "QMMaxRAMUsage" allows it, else on disk. Silence needs no room.
    static std::shared_ptr<const QMDataFragment> store(const QMSoundQuality &quality, const void *samples,
                                                       int64_t frames);
    /// The same for samples that a function writes where they will stay, which saves a copy.
    using Fill = std::function<void(std::byte *to)>;
    static std::shared_ptr<const QMDataFragment> store(const QMSoundQuality &quality, int64_t frames,
                                                       const Fill &fill);

    int64_t frames() const { return _frames; }
    /// Bytes, from a byte on.
    virtual void readData(void *to, int64_t offset, int64_t bytes) const = 0;
    /// Samples as integers of so many bytes, from one on. No: they are not kept as such.
    virtual bool readIntegers(void * /*to*/, int64_t /*first*/, int64_t /*count*/, int /*bytes*/) const {
        return false;
    }
    virtual const QMSummary &summary() const { return _summary; }
    /// No: summary() has to read the samples first.
    virtual bool isSummarised() const { return true; }
    /// Somebody tried to read the samples, and failed: no summary will come.
    virtual bool isUnreadable() const { return false; }

    /// Takes in samples that still lie in a file of the user's, so that nothing that becomes of the file
    /// changes them. Any thread. Throws a QMStorageError when there is no room: then the file stays in use.
    virtual void keep() const {}

protected:
    QMDataFragment(QMSummary summary, int64_t frames) : _summary(std::move(summary)), _frames(frames) {}

private:
    const QMSummary _summary;
    const int64_t _frames;
};
