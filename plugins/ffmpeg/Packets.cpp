#include "plugins/ffmpeg/Packets.h"

#include "framework/formats/CodecTools.h"
#include "framework/services/QMProcessing.h"
#include "platform/base/Errors.h"
#include "platform/events/Threads.h"
#include "plugins/ffmpeg/Media.h"
#include "plugins/ffmpeg/MediaKind.h"

#include <QCryptographicHash>
#include <map>

using platform::Result;

namespace {

/// Checksums over all packets of a file.
class Sums {
public:
    /// Adds the line of one packet: its stream, two times, its duration, its size and its checksum, in some
    /// cases followed by additional data. The duration of the last packet is ignored, because it may be
    /// stored in another way.
    void add(QByteArrayView line) {
        if (line.startsWith('#') || line.isEmpty())
            return;
        const QList<QByteArray> fields = line.toByteArray().split(',');
        QCryptographicHash &sum = _sums.try_emplace(fields[0].toInt(), QCryptographicHash::Md5).first->second;
        for (const int field : {1, 2, 4, 5})
            sum.addData(fields.value(field).trimmed() + ',');
    }
    /// Returns the checksums sorted by streams, whose order may differ.
    std::map<int, QByteArray> results() const {
        std::map<int, QByteArray> results;
        for (const auto &[stream, sum] : _sums)
            results[stream] = sum.result();
        return results;
    }

private:
    std::map<int, QCryptographicHash> _sums;
};

Result<std::map<int, QByteArray>> sumsOf(const QString &path, const MediaKind &kind, QMProcessing &task) {
    const auto program = findCodecTool("ffmpeg");
    if (!program)
        return program.error();
    const Result<Media> media = Media::read(path, task);
    if (!media)
        return media.error();
    QStringList arguments = {"-nostdin", "-v", "quiet"};
    // Chapters of MPEG-4 files are a stream that begins at 0, so that times without -copyts would depend on
    // them. Files of other kinds may begin at another time than their copies.
    if (kind.isMp4())
        arguments += "-copyts";
    arguments += openingOnly(path);
    for (const Media::Stream &stream : media->streams)
        if (!stream.isCover && !stream.isChapters())
            arguments += {"-map", QString("0:%1").arg(stream.index)};
    arguments += {"-c", "copy", "-f", "framehash", "-hash", "murmur3", "-"};
    const auto tool = platform::ChildTool::start(*program, arguments, platform::ChildTool::Output::Bytes,
                                                 [&] { return task.cancelled(); });
    if (!tool)
        return tool.error();
    Sums sums;
    QByteArray text, block(1 << 16, Qt::Uninitialized);
    for (;;) {
        const Result<int64_t> bytes = (*tool)->read(block.data(), block.size());
        if (!bytes)
            return bytes.error();
        text += QByteArrayView(block).first(*bytes);
        qsizetype start = 0;
        for (qsizetype end; (end = text.indexOf('\n', start)) >= 0; start = end + 1)
            sums.add(QByteArrayView(text).sliced(start, end - start));
        text.remove(0, start);
        if (*bytes < block.size())
            break;
    }
    if (Result<> finished = (*tool)->finish(); !finished)
        return finished.error();
    return sums.results();
}

} // namespace

Result<> comparePackets(const QString &path, const QString &copy, const MediaKind &kind, QMProcessing &task) {
    std::optional<Result<std::map<int, QByteArray>>> sums[2];
    platform::parallel(2, [&](int which) { sums[which] = sumsOf(which ? copy : path, kind, task); });
    for (const auto &each : sums)
        if (!*each && each->error().isCancelled())
            return each->error();
    if (*sums[0] && *sums[1] && !(*sums[0])->empty() && **sums[0] == **sums[1])
        return {};
    return platform::errorWithText(QCoreApplication::translate(
        "Packets",
        "The file cannot take this information without a change of its sound or picture, and was left "
        "as it was. Save the sound in another format to keep the information."));
}
