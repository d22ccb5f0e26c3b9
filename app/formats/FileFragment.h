#pragma once

#include "framework/base/CFile.h"
#include "framework/model/QMDataFragment.h"
#include "platform/audio/StreamDescription.h"

#include <atomic>
#include <mutex>

/// A file of the user that stays open as long as sounds refer to its samples. So they aren't lost when the
/// file is replaced or removed.
class SourceFile : public CFile {
public:
    explicit SourceFile(const QString &path);
    ~SourceFile() override;

    /// Returns false if so many files are open that the samples of further ones should be copied at once.
    static bool canStayOpen();
};

/// Frames that remain in the user's file until keep() copies them, so that opening the file takes no time.
/// They must be linear PCM in the file; readers get floats.
class FileFragment : public QMDataFragment {
public:
    /// Creates a fragment whose first frame is at this byte of the file.
    FileFragment(std::shared_ptr<SourceFile> file, const platform::StreamDescription &format,
                 int64_t position, int64_t frames);

    void readData(void *to, int64_t offset, int64_t bytes) const override;
    bool readIntegers(void *to, int64_t first, int64_t count, int bytes) const override;
    const QMSummary &summary() const override;
    bool isSummarised() const override { return _summary; }
    bool isUnreadable() const override { return _isUnreadable; }
    void keep() const override;
    int64_t bytesToKeep() const override;

private:
    struct Place {
        std::shared_ptr<SourceFile> file;
        std::shared_ptr<const QMDataFragment> kept; ///< null while the frames are still in the file
    };
    Place place() const;
    void setPlace(const Place &place) const;
    void read(SourceFile &file, std::byte *to, int64_t first, int64_t count, int bits) const;
    void lookThrough() const;

    const platform::StreamDescription _format;
    const int _storedBytes; ///< the size of a sample after keep()
    const int64_t _position;

    mutable std::mutex _mutex; ///< guards _place
    mutable Place _place;

    mutable std::mutex _work; ///< held while the samples are read or copied
    mutable QMSummary _found;
    mutable std::atomic<const QMSummary *> _summary = nullptr;
    mutable std::atomic<bool> _isUnreadable = false;
};
