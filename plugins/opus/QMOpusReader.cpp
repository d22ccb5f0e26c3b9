#include "plugins/opus/QMOpusReader.h"

#include "framework/formats/CodecTools.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "platform/base/Errors.h"
#include "plugins/opus/OpusTags.h"

#include <QRegularExpression>
#include <algorithm>

using platform::Result;

namespace {

/// The comments that opusinfo lists, a line each, by their names in lower case. Those of several lines go on
/// without a tab.
QMap<QString, QString> commentsFrom(const QString &list) {
    static const QRegularExpression comment(R"(^\t([^=\n]+)=(.*(?:\n(?!\t|WARNING: ).*)*))",
                                            QRegularExpression::MultilineOption);
    QMap<QString, QString> comments;
    for (auto found = comment.globalMatch(list); found.hasNext();) {
        const QRegularExpressionMatch match = found.next();
        comments[match.captured(1).toLower()] = match.captured(2).trimmed();
    }
    return comments;
}

/// The first number behind a text; 0 without one.
double numberBehind(const QString &text, const QString &name) {
    return QRegularExpression(QRegularExpression::escape(name) + R"(\s*([\d.]+))")
        .match(text)
        .captured(1)
        .toDouble();
}

QVariantMap metadataFrom(const QMap<QString, QString> &comments, double averageBitRate) {
    QVariantMap metadata = {{"QMCodec", "Ogg Opus"}, {"QMBitdepth", 16}, {"QMOpusencodingtype", 1}};
    for (const auto &[key, name] : OpusTags)
        if (const QString text = comments[QString(name).toLower()]; !text.isEmpty())
            metadata[key] = text;
    const QString options = comments["encoder_options"];
    if (options.contains("--cvbr"))
        metadata["QMOpusencodingtype"] = 0;
    int bitRate = int(numberBehind(options, "--bitrate"));
    if (bitRate == 0)
        bitRate = averageBitRate > 6 ? int(averageBitRate) : 128;
    metadata["QMBitrate"] = bitRate;
    return metadata;
}

/// Of all the streams that follow each other in the file.
double secondsFrom(const QString &text) {
    static const QRegularExpression length(R"(\tPlayback length: (\d+)m:([\d.]+)s)");
    double seconds = 0;
    for (auto found = length.globalMatch(text); found.hasNext();) {
        const QRegularExpressionMatch match = found.next();
        seconds += match.captured(1).toInt() * 60 + match.captured(2).toDouble();
    }
    return seconds;
}

} // namespace

Result<QMOpusReader::Tracks> QMOpusReader::readSoundFromFile(const QString &path, QVariantMap &metadata,
                                                             QMProcessing &task) {
    const auto informer = findCodecTool("opusinfo"), decoder = findCodecTool("opusdec");
    for (const auto *tool : {&informer, &decoder})
        if (!*tool)
            return tool->error();
    const QString file = QFileInfo(path).absoluteFilePath();
    const auto text = textFromTool(*informer, {file}, task);
    if (!text)
        return text.error();
    static const QRegularExpression stream(R"(\nOpus stream \d+:\n)");
    const qsizetype start = text->indexOf(stream);
    if (start < 0)
        return platform::errorWithText(tr("Not an Opus file"));

    // Files that were put together may change their form on the way, and more than two channels are mixed.
    static const QRegularExpression channels(R"(\tChannels: [^1]|\tChannels: 1\d)");
    const bool isStereo = text->indexOf(channels, start) >= 0;
    const double rate = numberBehind(text->mid(start), "\tOriginal sample rate:");
    const QMSoundQuality quality(rate >= 8000 && rate <= 192000 ? rate : 48000, 4, isStereo ? 2 : 1);
    QStringList arguments = {"--float", "--rate", QString::number(int(quality.rate()))};
    if (isStereo)
        arguments += "--force-stereo";
    const auto sound = soundFromTool(*decoder, arguments + QStringList{file, "-"}, quality,
                                     secondsFrom(text->mid(start)), task);
    if (!sound)
        return sound.error();
    metadata =
        metadataFrom(commentsFrom(text->left(start)), numberBehind(text->mid(start), "Average bitrate:"));
    return Tracks{QMTrack::trackForSound(QMSound::soundWithData(*sound))};
}
