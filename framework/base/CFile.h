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
    /// existing file holds stays.
    CFile(const CFileRec &record, Access access);
    ~CFile() override;

    bool IsValid() const { return _file >= 0; } ///< open
    void OpenFile();                            ///< again, with the marker at the start
    void CloseFile();
    void DestroyFile(); ///< closes and deletes it
    const CFileRec &GetFileRec() const { return _record; }

    qint64 GetStreamLength() const override;

    /// By position, without the marker. Any number of threads may call them at once, while none uses the
    /// stream. Memory for which there are no bytes is left alone. No: not all could be written.
    qint64 ReadBlock(void *data, qint64 position, qint64 length);
    bool WriteBlock(const void *data, qint64 position, qint64 length);

protected:
    CFile() = default;
    /// Creates and opens a file that only the user can read, on the volume for temporary files if possible.
    /// Whoever asks for it destroys it.
    void OpenTemporaryFile();

    static QString TemporaryFileName(int number);

private:
    qint64 Read(qint64 position, void *data, qint64 length) override;
    void Write(qint64 position, const void *data, qint64 length) override;
    qint64 readFile(void *data, qint64 position, qint64 length);
    bool writeFile(const void *data, qint64 position, qint64 length);
    void flush();

    CFileRec _record;
    Access _access = ReadWrite;
    int _file = -1;
    QByteArray _buffer; ///< a stretch of the file
    qint64 _bufferStart = 0;
    bool _bufferChanged = false;
};
