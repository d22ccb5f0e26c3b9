#include "framework/base/CFile.h"

#include "framework/base/TempFilesVolume.h"
#include "framework/base/Zeros.h"
#include "platform/base/FourChars.h"
#include "platform/base/Log.h"
#include "platform/system/Files.h"
#include "platform/system/Folders.h"

#include <QFile>
#include <algorithm>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>
#include <utility>

using platform::fourChars;

namespace {

constexpr int64_t BufferSize = 1 << 16;

/// Makes a range read as zeros, and frees its space on the disk. Returns false if the file system doesn't
/// support holes.
bool leaveHole(int file, int64_t position, int64_t length) {
    struct stat facts = {};
    fstat(file, &facts);
    const int64_t end = position + length;
    const bool holdsAll =
        facts.st_size >= end || ftruncate(file, end) == 0; // a hole can't lie beyond the end
    return holdsAll && fallocate(file, FALLOC_FL_PUNCH_HOLE | FALLOC_FL_KEEP_SIZE, position, length) == 0;
}

} // namespace

CFile::CFile(const CFileRec &record, Access access) : _record(record), _access(access) { OpenFile(); }

CFile::~CFile() { CloseFile(); }

void CFile::OpenFile() {
    CloseFile();
    SetMarker(0);
    // Opening a pipe would block otherwise.
    const int flags = _access == ReadOnly ? O_RDONLY | O_NONBLOCK : O_RDWR | O_CREAT;
    _file = open(platform::systemPath(_record.GetFullName()), flags | O_CLOEXEC, 0666);
    struct stat facts = {};
    if (!IsValid()) {
        SetError(errno);
    } else if (fstat(_file, &facts); _access == ReadOnly && !S_ISREG(facts.st_mode)) {
        close(std::exchange(_file, -1));
        SetError(S_ISDIR(facts.st_mode) ? EISDIR : ESPIPE);
    } else if (_access == ReadWrite && _record.GetType() && GetStreamLength() == 0) {
        platform::setFileType(_record.GetFullName(), {_record.GetType(), _record.GetCreator()});
    }
}

void CFile::CloseFile() {
    if (!IsValid())
        return;
    flush();
    _buffer.clear();
    if (close(_file) != 0)
        SetError(errno);
    _file = -1;
}

void CFile::DestroyFile() {
    CloseFile();
    QFile::remove(_record.GetFullName());
}

int64_t CFile::GetStreamLength() const {
    struct stat facts = {};
    if (IsValid())
        fstat(_file, &facts);
    return std::max<int64_t>(facts.st_size, _bufferChanged ? _bufferStart + _buffer.size() : 0);
}

void CFile::ExpectData(int64_t bytes) {
    struct statvfs disk = {};
    const bool isKnown = IsValid() && fstatvfs(_file, &disk) == 0 && disk.f_blocks > 0;
    // Data that replaces existing data needs no more space.
    const int64_t more = bytes - (GetStreamLength() - GetMarker());
    if (!isKnown || more <= 0)
        return;
    if (uint64_t(more) / disk.f_frsize >= disk.f_bavail)
        return SetError(ENOSPC);
    // Allocating all space at once is faster than bit by bit. Not every file system supports it, and it isn't
    // required.
    [[maybe_unused]] const int made = fallocate(_file, FALLOC_FL_KEEP_SIZE, GetMarker(), bytes);
    _goesToDisk = true;
}

int64_t CFile::ReadBlock(void *data, int64_t position, int64_t length) {
    flush();
    const int64_t there = readFile(data, position, length);
    if (there < length)
        SetError(-1);
    return there;
}

bool CFile::WriteBlock(const void *data, int64_t position, int64_t length) {
    flush();
    if (!_buffer.isEmpty()) // otherwise other threads may be in this function
        _buffer.clear();
    return writeFile(data, position, length);
}

int64_t CFile::Read(int64_t position, void *data, int64_t length) {
    flush();
    if (length >= BufferSize)
        return readFile(data, position, length);

    if (position < _bufferStart || length > _buffer.size() - (position - _bufferStart)) {
        _buffer.resize(BufferSize);
        _buffer.truncate(readFile(_buffer.data(), position, BufferSize));
        _bufferStart = position;
    }
    const int64_t there = std::min<int64_t>(length, _buffer.size() - (position - _bufferStart));
    std::memcpy(data, _buffer.constData() + (position - _bufferStart), size_t(there));
    return there;
}

void CFile::Write(int64_t position, const void *data, int64_t length) {
    const bool goesOn = _bufferChanged && position == _bufferStart + _buffer.size();
    if (!goesOn || _buffer.size() + length > BufferSize) {
        flush();
        _buffer.truncate(0);
        _bufferStart = position;
    }
    if (length >= BufferSize) {
        if (!_goesToDisk || !areZeros(data, length) || !leaveHole(_file, position, length))
            writeFile(data, position, length);
        return;
    }
    _buffer.append(static_cast<const char *>(data), length);
    _bufferChanged = true;
}

void CFile::flush() {
    if (!_bufferChanged)
        return;
    _bufferChanged = false;
    writeFile(_buffer.constData(), _bufferStart, _buffer.size());
}

int64_t CFile::readFile(void *data, int64_t position, int64_t length) {
    int64_t done = 0;
    while (done < length) {
        const ssize_t size =
            pread(_file, static_cast<char *>(data) + done, size_t(length - done), position + done);
        if (size == 0)
            break;
        if (size > 0)
            done += size;
        else if (errno != EINTR) {
            SetError(errno);
            break;
        }
    }
    return done;
}

bool CFile::writeFile(const void *data, int64_t position, int64_t length) {
    int64_t done = 0;
    while (done < length) {
        const ssize_t size =
            pwrite(_file, static_cast<const char *>(data) + done, size_t(length - done), position + done);
        if (size >= 0)
            done += size;
        else if (errno != EINTR) {
            SetError(errno);
            return false;
        }
    }
    if (_goesToDisk && length >= BufferSize)
        sync_file_range(_file, position, length, SYNC_FILE_RANGE_WRITE);
    return true;
}

void CFile::OpenTemporaryFile(const QString &endOfName) {
    const auto create = [&](const QString &onVolumeOf) {
        static std::atomic<int> last = 0;
        const platform::Result<QString> folder = platform::temporaryFolder(onVolumeOf);
        if (!folder)
            return folder;
        return platform::createPrivateFile(
            [&] { return *folder + QString::asprintf("/Temp_Velm_%06d", ++last) + endOfName; });
    };
    platform::Result<QString> path = create(tempFilesVolume());
    if (!path) {
        qCInfo(platform::logger) << "Creation of a temporary file failed." << path.error().text
                                 << "Don't allow Velmora Pro to use that volume for temporary files...";
        path = create({});
    }
    if (!path) {
        qCInfo(platform::logger) << "Couldn't create any temporary file at all!!" << path.error().text;
        return SetError(path.error().code);
    }
    _record = CFileRec(*path, {fourChars("TEMP"), fourChars("VLPR")});
    OpenFile();
}
