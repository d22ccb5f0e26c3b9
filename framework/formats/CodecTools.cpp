#include "framework/formats/CodecTools.h"

#include "framework/model/QMDataFragment.h"
#include "framework/model/QMSoundStorer.h"
#include "framework/services/QMProcessing.h"
#include "platform/audio/SampleConversion.h"
#include "platform/base/Errors.h"

#include <algorithm>

using platform::ChildTool;
using platform::Error;
using platform::Result;

Result<QString> textFromTool(const QString &program, const QStringList &arguments, QMProcessing &task) {
    const auto tool =
        ChildTool::start(program, arguments, ChildTool::Output::Words, [&] { return task.cancelled(); });
    if (!tool)
        return tool.error();
    if (const Result<> finished = (*tool)->finish(); !finished && finished.error().isCancelled())
        return finished.error();
    return (*tool)->words();
}

Result<QMSoundData> soundFromTool(const QString &program, const QStringList &arguments,
                                  const QMSoundQuality &quality, double seconds, QMProcessing &task) try {
    const auto tool =
        ChildTool::start(program, arguments, ChildTool::Output::Bytes, [&] { return task.cancelled(); });
    if (!tool)
        return tool.error();
    const double expected = std::max(seconds * quality.rate(), 1.0);
    QMSoundStorer storer(quality);
    for (double frames = 0;;) {
        const int64_t room = storer.capacity() * quality.sample();
        const Result<int64_t> bytes = (*tool)->read(storer.buffers()[0].data, room);
        if (!bytes)
            return bytes.error();
        storer.add(*bytes / quality.sample());
        if (*bytes < room)
            break;
        frames += double(storer.capacity());
        if (task.progressTask(std::min(frames / expected, 1.0)))
            return Error::cancelled();
    }
    if (const Result<> finished = (*tool)->finish(); !finished)
        return finished.error();
    return storer.finish();
} catch (const QMStorageError &error) {
    return platform::errorWithText(error.what());
}

int QMToolWriter::bitsFor(const QMSoundQuality &quality) { return std::min(8 * quality.bytes(), 24); }

/// Remembers the task, so that the user can cancel while the encoder takes its time.
Result<> QMToolWriter::writeNewFile(const Tracks &tracks, const QString &path, const QVariantMap &metadata,
                                    QMProcessing &task) {
    _task = &task;
    return QMSoundFormatWriter::writeNewFile(tracks, path, metadata, task);
}

Result<> QMToolWriter::startTool(const QString &program, const QStringList &arguments,
                                 const QMSoundQuality &quality) {
    _from = quality.format();
    _to = platform::StreamDescription::interleaved(quality.rate(), quality.channels(), bitsFor(quality));
    if (_to.bitsPerChannel == 8)
        _to.flags &= ~platform::StreamDescription::SignedInteger;
    const auto cancelled = [task = _task] { return task && task->cancelled(); };
    auto encoder = ChildTool::start(program, arguments, ChildTool::Output::Words, cancelled);
    if (!encoder)
        return encoder.error();
    _encoder = std::move(*encoder);
    return {};
}

Result<> QMToolWriter::writeBlock(const void *samples, int64_t bytes) {
    if (_from == _to)
        return _encoder->write(samples, bytes);
    const int64_t frames = bytes / _from.bytesPerFrame, converted = frames * _to.bytesPerFrame;
    _converted.resize(size_t(converted));
    const auto channels = int(_from.channels);
    platform::convertSamples(_from, {const_cast<void *>(samples), bytes, channels}, _to,
                             {_converted.data(), converted, channels}, frames);
    return _encoder->write(_converted.data(), converted);
}

Result<> QMToolWriter::endWriteData() { return _encoder->finish(); }
