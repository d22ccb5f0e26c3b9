#pragma once

#include "framework/base/CFile.h"

#include <functional>

/// A temporary file that is deleted with this object, and at the latest at the end of the program.
class CTempFile : public CFile {
public:
    /// Throws a QMStorageError if the file can't be created.
    explicit CTempFile(const QString &endOfName = ".velmoratemp");
    ~CTempFile() override;

    /// The space that other work leaves free for running recordings.
    static constexpr int64_t ForRecordings = 1 << 28;
    /// Throws a QMStorageError if that many further bytes would leave less than the reserve free on the disk.
    /// A small disk only keeps a tenth.
    void CheckSpace(int64_t bytes, int64_t reserve = ForRecordings) const;
    /// Both transfer all bytes, or throw a QMStorageError. They work at a position, so several threads may
    /// call them at once.
    void Store(const void *from, int64_t position, int64_t bytes);
    void Load(void *to, int64_t position, int64_t bytes);

    /// Removes the temporary files of killed runs at the start of the program. Unsaved recordings among them
    /// are restored, and openRecording is called if the user wants to open one. Files of other running copies
    /// stay. The name of a restored file is the title that titleOf finds in its tag, if there is one.
    static void CleanTempFiles(const std::function<void(const QString &path)> &openRecording,
                               const std::function<QString(const QByteArray &tag)> &titleOf = {});
    /// Deletes all temporary files, for a program that ends without its exit handlers.
    static void DestroyTempFiles();
};
