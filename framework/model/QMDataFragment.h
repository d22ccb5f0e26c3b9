#pragma once

#include "framework/model/QMSummary.h"

#include <QString>
#include <functional>
#include <memory>
#include <stdexcept>

/// Thrown when samples can't be stored or read, because the disk is full or gone. Its text is for the user.
class QMStorageError : public std::runtime_error {
public:
    explicit QMStorageError(const QString &text) : std::runtime_error(text.toStdString()) {}
};

/// A block of interleaved frames that never change. Sounds share it, and its storage is freed with the last
/// reference.
class QMDataFragment {
public:
    virtual ~QMDataFragment() = default;
    QMDataFragment(const QMDataFragment &) = delete;
    QMDataFragment &operator=(const QMDataFragment &) = delete;

    /// Stores frames in memory up to the limit "QMMaxRAMUsage", and otherwise on disk. Silence takes no
    /// space. Throws a QMStorageError if there is none.
    static std::shared_ptr<const QMDataFragment> store(const QMSoundQuality &quality, const void *samples,
                                                       int64_t frames);
    /// Does the same for samples that a function writes directly into the storage, which saves a copy.
    using Fill = std::function<void(std::byte *to)>;
    static std::shared_ptr<const QMDataFragment> store(const QMSoundQuality &quality, int64_t frames,
                                                       const Fill &fill);
    /// Throws a QMStorageError if storing that many bytes would leave less than the reserve free on the disk.
    static void checkSpace(int64_t bytes, int64_t reserve);

    int64_t frames() const { return _frames; }
    /// Reads bytes, beginning at an offset in bytes.
    virtual void readData(void *to, int64_t offset, int64_t bytes) const = 0;
    /// Reads samples, beginning with first, as integers of that many bytes. Returns false if they aren't
    /// stored in this form.
    virtual bool readIntegers(void * /*to*/, int64_t /*first*/, int64_t /*count*/, int /*bytes*/) const {
        return false;
    }
    virtual const QMSummary &summary() const { return _summary; }
    /// Returns false if summary() first has to read the samples.
    virtual bool isSummarised() const { return true; }
    /// Returns true if reading the samples has failed, so that there will be no summary.
    virtual bool isUnreadable() const { return false; }

    /// Copies samples that are still in a file of the user's, so that changes of the file don't affect them.
    /// Thread-safe. Throws a QMStorageError if there is no space: the file then stays in use.
    virtual void keep() const {}
    /// Returns how much space this takes.
    virtual int64_t bytesToKeep() const { return 0; }

protected:
    QMDataFragment(QMSummary summary, int64_t frames) : _summary(std::move(summary)), _frames(frames) {}

private:
    const QMSummary _summary;
    const int64_t _frames;
};
