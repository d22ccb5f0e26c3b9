#include "app/recording/QMSoundDumper.h"

#include "app/shell/FileState.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/formats/QMSoundFormatWriter.h"
#include "framework/formats/SoundEncoding.h"
#include "framework/services/QMFileTaskController.h"
#include "platform/base/Errors.h"
#include "platform/events/CrashStack.h"
#include "platform/events/Threads.h"
#include "platform/system/Trash.h"

#include <QDir>
#include <QFileInfo>
#include <QPointer>
#include <algorithm>
#include <cerrno>

using namespace std::chrono_literals;
using platform::Error;
using platform::Result;

static constexpr int64_t MostFrames = 1 << 16; ///< the greatest size of a block

QMSoundDumper::QMSoundDumper(const std::shared_ptr<const Take> &take, const File &file) :
    _take(take), _file(file), _thread([this] { run(); }) {}

std::vector<std::shared_ptr<const QMSoundFormat>> QMSoundDumper::formats() {
    auto formats = QMSoundFormatManager::sharedInstance().allWritableFormats();
    std::erase_if(formats, [](const auto &format) { return !format->properties().canRealTime; });
    return formats;
}

bool QMSoundDumper::holdsTracks(const QMSoundFormat &format, int configuration) {
    const int channels = QMRecorderSource::channelsOf(configuration);
    return QMRecorderSource::tracksOf(configuration).size() == 1 ||
           format.writer()->setSpeakers(usualSpeakers(channels), channels);
}

QMSoundDumper::~QMSoundDumper() {
    _isGivenUp = true;
    _thread.join();
}

void QMSoundDumper::run() {
    const platform::CrashStack stack;
    Result<> written;
    try {
        written = write();
    } catch (const std::exception &exception) {
        written = platform::errorWithText(exception.what());
    }
    _writer.reset();
    if (_task)
        _task->stopTask();
    if (!written && written.error().isCancelled())
        for (const QString &path : std::exchange(_paths, {}))
            QFile::remove(path);
    platform::inMainAsync([self = QPointer(this), written] {
        if (!self)
            return;
        self->_isWhole = written && (self->_hasTracks || !self->_take->speakers());
        Q_EMIT self->ended(written ? std::nullopt : std::optional(written.error()));
    });
}

Result<> QMSoundDumper::write() {
    if (_file.replaces && FileState::of(_file.path).exists() && !platform::moveToTrash(_file.path))
        QFile::remove(_file.path);
    Result<> result = beginFile(FileState::of(_file.path).exists() ? nextPath() : _file.path);
    while (result && !_isGivenUp) {
        // Checked before writing, so that the last round has all frames.
        const bool isLast = _take->isFinished();
        result = writeUpTo(sound());
        if (!result || isLast)
            break;
        result = flush();
        waitForMore();
    }
    return result ? endFile() : result;
}

/// Returns the current data of all tracks that the file can hold.
QMSoundData QMSoundDumper::sound() const { return _hasTracks ? _take->allChannels() : _take->data(); }

Result<> QMSoundDumper::writeUpTo(const QMSoundData &data) {
    while (_position < data.length() && !_isGivenUp) {
        const int64_t frames = std::min(_blockFrames, data.length() - _position);
        _samples.resize(size_t(frames * _quality.sample()));
        data.read(_samples.data(), _position, frames);
        if (Result<> written = writeBlock(frames); !written)
            return written;
        _position += frames;
        if (isCancelled())
            return Error::cancelled();
    }
    return {};
}

Result<> QMSoundDumper::writeBlock(int64_t frames) {
    auto *floats = reinterpret_cast<float *>(_samples.data());
    if (_quantisation)
        _quantisation->apply(floats, frames);
    if (_quality.bytes() == sizeof(float))
        _writer->limit(floats, frames * _quality.channels());
    Result<> written = _writer->writeBlock(_samples.data(), int64_t(_samples.size()));
    if (written || written.error().code != EFBIG)
        return written;

    if (written = endFile(); !written)
        return written;
    if (written = beginFile(nextPath()); !written)
        return written;
    return _writer->writeBlock(_samples.data(), int64_t(_samples.size()));
}

/// Returns the next free path, such as "Concert-1.aiff".
QString QMSoundDumper::nextPath() const {
    const QFileInfo first(_file.path);
    QString next;
    for (int number = 1; next.isEmpty() || FileState::of(next).exists(); number++)
        next = first.dir().filePath(
            QString("%1-%2.%3").arg(first.completeBaseName(), QString::number(number), first.suffix()));
    return next;
}

Result<> QMSoundDumper::beginFile(const QString &path) {
    QVariantMap metadata = _file.metadata;
    metadata[key::BitDepth] = bitDepthOf(metadata, _take->quality());
    _writer = _file.format->writer();
    const int channels = _take->allChannels().quality().channels();
    _hasTracks = _take->speakers() && _writer->setSpeakers(_take->speakers(), channels);
    _quality = sound().quality();
    if (Result<> begun = _writer->startWriteFile(path, metadata); !begun)
        return begun;
    _paths += path;
    const int64_t frameBytes = _quality.sample();
    int64_t blockBytes = MostFrames * frameBytes;
    Result<> begun = _writer->startWriteData(0, _quality, blockBytes);
    _isThere = FileState::of(path).exists();
    _blockFrames = std::max<int64_t>(blockBytes / frameBytes, 1);
    const int bits = _writer->ditheringLevel();
    if (begun && !_quantisation && _quality.bytes() == sizeof(float) && bits >= 4 && bits < 24)
        _quantisation.emplace(Quantisation::Settings{.depth = bits, .dither = true, .nilpotent = true},
                              _quality.channels());
    return begun;
}

Result<> QMSoundDumper::endFile() {
    if (Result<> ended = _writer->endWriteData(); !ended)
        return ended;
    if (Result<> ended = _writer->endWrite(); !ended)
        return ended;
    _isThere = true;
    return checkPlace();
}

/// Waits for a second, or less if nothing more will come.
void QMSoundDumper::waitForMore() const {
    for (int i = 0; i < 20 && !_take->isFinished() && !_isGivenUp; i++)
        std::this_thread::sleep_for(50ms);
}

Result<> QMSoundDumper::flush() {
    if (Result<> flushed = _writer->flush(); !flushed)
        return flushed;
    return checkPlace();
}

/// Returns an error if the file has been deleted. The system would let the thread go on writing, but nothing
/// would remain in the end. Some encoders create their file only when they have something to write.
Result<> QMSoundDumper::checkPlace() {
    const bool exists = FileState::of(_paths.back()).exists();
    if (_isThere && !exists)
        return platform::errorWithText(tr("Another program has moved or deleted it."));
    _isThere = exists;
    return {};
}

/// Returns whether the user has cancelled the rest. After the end of the take, a task shows how much is left.
bool QMSoundDumper::isCancelled() {
    if (!_take->isFinished())
        return false;
    if (!_task) {
        _late = _take->length() - _position;
        _task = std::make_shared<QMFileTaskController>(_paths.back());
        _task->setCanPause(false);
        _task->startTaskWithName(tr("Finish saving"));
    }
    const int64_t missing = _take->length() - _position;
    return _task->progressTask(_late > 0 ? 1 - double(missing) / double(_late) : 1);
}

#include "moc_QMSoundDumper.cpp"
