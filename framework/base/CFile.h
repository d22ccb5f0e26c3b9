#pragma once

#include "framework/base/CFileRec.h"
#include "framework/base/CStream.h"

/// A file as a stream. Small reads and writes go through a buffer, big ones don't.
///
/// Whoever writes a file closes it and then asks LastError: only then is it known whether all of it fitted on
/// the disk.
class CFile : public CStream {
public:
    enum Access { ReadOnly, ReadWrite };

    /// For writing, a missing file is created, and one that is empty gets the codes of the record. What an
    /// existing file holds stays. Nobody reads folders, pipes and devices.
    CFile(const CFileRec &record, Access access);
    ~CFile() override;

    bool IsValid() const { return _file >= 0; } ///< open
    void OpenFile();                            ///< again, with the marker at the start
    void CloseFile();
    void DestroyFile(); ///< closes and deletes it
    const CFileRec &GetFileRec() const { return _record; }

    int64_t GetStreamLength() const override;
    /// For whoever knows how many bytes will follow the marker: fails at once where the disk has less room,
    /// not after minutes. Long silence among them takes no room in the end.
    void ExpectData(int64_t bytes);

    /// By position, without the marker. Any number of threads may call them at once, while none uses the
    /// stream. Memory for which there are no bytes is left alone. No: not all could be written.
    int64_t ReadBlock(void *data, int64_t position, int64_t length);
    bool WriteBlock(const void *data, int64_t position, int64_t length);

protected:
    CFile() = default;
    int Descriptor() const { return _file; } ///< of the system; negative: not open
    /// Creates and opens a file that only the user can read, on the volume for temporary files if possible.
    /// Whoever asks for it destroys it.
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
    QByteArray _buffer; ///< a stretch of the file
    int64_t _bufferStart = 0;
    bool _bufferChanged = false;
    bool _goesToDisk = false; ///< as it is written, so that nobody waits for that in the end
};
