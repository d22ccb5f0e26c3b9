#pragma once

#include "framework/base/CFileRec.h"
#include "framework/base/CStream.h"

/// A file as a stream. Small reads and writes go through a buffer, large ones don't.
///
/// After writing, close the file and call LastError: only then is it known whether everything fitted on the
/// disk.
class CFile : public CStream {
public:
    enum Access { ReadOnly, ReadWrite };

    /// With ReadWrite, a missing file is created, an empty one gets the codes of the record, and existing
    /// content stays. Folders, pipes and devices can't be opened.
    CFile(const CFileRec &record, Access access);
    ~CFile() override;

    bool IsValid() const { return _file >= 0; } ///< returns true if the file is open
    void OpenFile();                            ///< opens the file again, with the marker at the start
    void CloseFile();
    void DestroyFile(); ///< closes and deletes the file
    const CFileRec &GetFileRec() const { return _record; }

    int64_t GetStreamLength() const override;
    /// Announces how many bytes will be written from the marker on. Fails at once if the disk has less room,
    /// instead of minutes later. Long runs of zeros in the data take no room in the end.
    void ExpectData(int64_t bytes);

    /// Both work at a position, without the marker. Several threads may call them at once, but not while one
    /// uses the stream. ReadBlock returns the number of bytes read, and leaves the rest of the memory
    /// unchanged. WriteBlock returns false if not all could be written.
    int64_t ReadBlock(void *data, int64_t position, int64_t length);
    bool WriteBlock(const void *data, int64_t position, int64_t length);

protected:
    CFile() = default;
    /// Returns the file descriptor; negative if the file isn't open.
    int Descriptor() const { return _file; }
    /// Creates and opens a file that only the user can read, if possible on the volume for temporary files.
    /// The caller has to destroy the file.
    void OpenTemporaryFile(const QString &endOfName = ".velmoratemp");

private:
    int64_t Read(int64_t position, void *data, int64_t length) override;
    void Write(int64_t position, const void *data, int64_t length) override;
    int64_t readFile(void *data, int64_t position, int64_t length);
    bool writeFile(const void *data, int64_t position, int64_t length);
    void flush();

    CFileRec _record;
    Access _access = ReadWrite;
    int _file = -1;
    QByteArray _buffer; ///< holds the part of the file that begins at _bufferStart
    int64_t _bufferStart = 0;
    bool _bufferChanged = false;
    /// Whether data is sent to the disk while it is written, so that closing takes no time.
    bool _goesToDisk = false;
};
