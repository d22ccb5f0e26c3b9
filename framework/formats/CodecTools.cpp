#include "framework/formats/CodecTools.h"

#include "framework/formats/QMSoundFormatFile.h"
#include "framework/formats/TrackFiller.h"
#include "framework/model/QMDataFragment.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMProcessing.h"
#include "platform/audio/SampleConversion.h"
#include "platform/base/Errors.h"

#include <algorithm>
#include <cerrno>

using platform::ChildTool;
using platform::Error;
using platform::Result;

Result<QString> textFromTool(const QString &program, const QStringList &arguments, QMProcessing &task) {
    constexpr qsizetype MostBytes = 1 << 27;
    const auto tool =
        ChildTool::start(program, arguments, ChildTool::Output::Bytes, [&] { return task.cancelled(); });
    if (!tool)
        return tool.error();
    QByteArray text, block(1 << 16, Qt::Uninitialized);
    for (int64_t size = block.size(); size == block.size();) {
        const Result<int64_t> read = (*tool)->read(block.data(), block.size());
        if (!read)
            return read.error();
        size = *read;
        text.append(block.constData(), size);
        if (text.size() > MostBytes)
            return platform::errorWithCode(EFBIG);
    }
    if (const Result<> finished = (*tool)->finish(); !finished && finished.error().isCancelled())
        return finished.error();
    return QString::fromUtf8(text) + (*tool)->words();
}

Result<> readFromTool(const QString &program, const QStringList &arguments, const QMSoundQuality &quality,
                      double seconds, QMProcessing &task,
                      const std::function<void(std::span<std::byte>)> &take, QString *words) {
    const auto tool =
        ChildTool::start(program, arguments, ChildTool::Output::Bytes, [&] { return task.cancelled(); });
    if (!tool)
        return tool.error();
    constexpr int64_t FramesAtOnce = 1 << 17;
    const double expected = std::max(seconds * quality.rate(), 1.0);
    std::vector<std::byte> block(size_t(FramesAtOnce * quality.sample()));
    for (double frames = FramesAtOnce;; frames += FramesAtOnce) {
        const Result<int64_t> bytes = (*tool)->read(block.data(), int64_t(block.size()));
        if (!bytes)
            return bytes.error();
        take(std::span(block).first(size_t(*bytes / quality.sample() * quality.sample())));
        if (*bytes < int64_t(block.size())) {
            Result<> finished = (*tool)->finish();
            if (words)
                *words = (*tool)->words();
            return finished;
        }
        if (task.progressTask(std::min(frames / expected, 1.0)))
            return Error::cancelled();
    }
}

Result<QMSoundData> soundFromTool(const QString &program, const QStringList &arguments,
                                  const QMSoundQuality &quality, double seconds, QMProcessing &task,
                                  QString *words) try {
    TrackFiller sound(quality);
    bool hasSound = false;
    const auto take = [&](std::span<const std::byte> frames) {
        sound.add(frames);
        hasSound |= !frames.empty();
    };
    if (const Result<> read = readFromTool(program, arguments, quality, seconds, task, take, words); !read) {
        if (!words || !hasSound || read.error().code != ChildTool::GaveUp)
            return read.error();
        *words += "\n[error] " + read.error().text;
    }
    return sound.finish().front()->sound()->data();
} catch (const QMStorageError &error) {
    return platform::errorWithText(error.what());
}

int QMToolWriter::bitsFor(const QMSoundQuality &quality) { return std::min(8 * quality.bytes(), 24); }

/// Stores the task, so that the user can cancel while the encoder is working.
Result<> QMToolWriter::writeNewFile(const Tracks &tracks, const QString &path, const QVariantMap &metadata,
                                    QMProcessing &task) {
    _task = &task;
    return QMSoundFormatWriter::writeNewFile(tracks, path, metadata, task);
}

Result<> QMToolWriter::startTool(const QString &program, const QStringList &arguments,
                                 const QMSoundQuality &quality, int bits) {
    _from = quality.format();
    _to = platform::StreamDescription::interleaved(quality.rate(), quality.channels(), bits);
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
    const int64_t frames = bytes / _from.bytesPerFrame, converted = frames * _to.bytesPerFrame;
    _frames += frames;
    if (!_order.empty()) {
        pickChannels({static_cast<const std::byte *>(samples), size_t(bytes)}, QMSoundQuality(_from), _order,
                     _ordered);
        samples = _ordered.data();
    }
    if (_from == _to)
        return _encoder->write(samples, bytes);
    _converted.resize(size_t(converted));
    const auto channels = int(_from.channels);
    platform::convertSamples(_from, {const_cast<void *>(samples), bytes, channels}, _to,
                             {_converted.data(), converted, channels}, frames);
    return _encoder->write(_converted.data(), converted);
}

Result<> QMToolWriter::endWriteData() { return _encoder->finish(); }

QString QMToolWriter::placeToEncode(const QString &path, int64_t frames) {
    if (frames > 0)
        _encoded = std::make_unique<CTempFile>();
    return _encoded ? _encoded->GetFileRec().GetFullName() : path;
}

Result<> QMToolWriter::makeFile(const QString &path,
                                const std::function<Result<>(const QString &, const QString &)> &make) {
    if (_encoded)
        return make(_encoded->GetFileRec().GetFullName(), path);
    return replaceSoundFile(path, [&](const QString &file) { return make(path, file); });
}
