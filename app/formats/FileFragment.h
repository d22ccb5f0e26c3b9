#pragma once

#include "framework/base/CFile.h"
#include "framework/model/QMDataFragment.h"
#include "platform/audio/StreamDescription.h"

#include <atomic>
#include <mutex>

/// A file of the user's, which stays open as long as sounds have samples there. So they are not lost when it
/// is replaced or removed.
class SourceFile : public CFile {
public:
    explicit SourceFile(const QString &path);
    ~SourceFile() override;

    /// No: so many are open that the samples of others had better be copied at once.
    static bool canStayOpen();
};

/// Frames that lie in a file of the user's until somebody keeps them, so that opening it takes no time. There
/// they are linear PCM, here floats.
class FileFragment : public QMDataFragment {
public:
    /// They begin with a byte of the file.
    FileFragment(std::shared_ptr<SourceFile> file, const platform::StreamDescription &format,
                 int64_t position, int64_t frames);

    void readData(void *to, int64_t offset, int64_t bytes) const override;
    bool readIntegers(void *to, int64_t first, int64_t count, int bytes) const override;
    const QMSummary &summary() const override;
    bool isSummarised() const override { return _summary; }
    bool isUnreadable() const override { return _isUnreadable; }
    void keep() const override;

private:
    struct Place {
        std::shared_ptr<SourceFile> file;
        std::shared_ptr<const QMDataFragment> kept; ///< none: they are still in the file
    };
    Place place() const;
    void read(SourceFile &file, std::byte *to, int64_t first, int64_t count, int bits) const;
    void lookThrough() const;
    void copy(SourceFile &file) const;

    const platform::StreamDescription _format;
    const int _storedBytes; ///< of a sample, once it is kept
    const int64_t _position;

    mutable std::mutex _mutex; ///< guards the place
    mutable Place _place;

    mutable std::mutex _work; ///< who looks through the samples or keeps them
    mutable QMSummary _found;
    mutable std::atomic<const QMSummary *> _summary = nullptr;
    mutable std::atomic<bool> _isUnreadable = false;
};
