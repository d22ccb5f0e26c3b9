#include "plugins/mp3/QMMp3Reader.h"

#include "framework/formats/CodecTools.h"
#include "framework/model/QMMarkerList.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "platform/base/Errors.h"
#include "plugins/mp3/Mp3Settings.h"
#include "plugins/mp3/Mp3Tags.h"

#include <QRegularExpression>

using platform::Result;

namespace {

struct Stream {
    QMSoundQuality quality;
    double seconds = 0; ///< as far as mpg123 can tell beforehand
    QVariantMap metadata;
};

/// What mpg123 tells when it begins:
///     MPEG 1.0 L III cbr128 44100 j-s
///     > 000+384  00:00.00+00:10.00 --- 100=100 128 kb/s …
std::optional<Stream> streamFromText(const QString &text) {
    static const QRegularExpression line(
        R"(\nMPEG ([\d.]+) L (\w+) ([a-z]*)(\d*) (\d+) (\S+)(?:\s+> .*?\+(\d+):([\d.]+))?)");
    const QRegularExpressionMatch found = line.match(text);
    const double rate = found.captured(5).toDouble();
    if (rate < 1000)
        return {};
    const QString type = found.captured(3), mode = found.captured(6);
    Stream stream{QMSoundQuality(rate, 4, mode == "mono" ? 1 : 2),
                  found.captured(7).toInt() * 60 + found.captured(8).toDouble(),
                  {{"QMCodec", QString("MPEG %1 Layer %2").arg(found.captured(1), found.captured(2))},
                   {"QMLameencodingtype", type == "vbr"   ? 2
                                          : type == "abr" ? 1
                                                          : 0},
                   {"QMJointstereo", mode == "j-s"},
                   {"QMLamesamplerate", -2},
                   {"QMBitdepth", 16}}};
    const int bitRate = found.captured(4).toInt();
    if (bitRate >= 5 && bitRate < 512)
        stream.metadata["QMBitrate"] = bitRate;
    return stream;
}

/// Markers count the frames of the sound that was encoded, which may have had another rate.
void moveMarkers(QVariantMap &metadata, double rate) {
    const double original = metadata["QMOriginalSampleRate"].toDouble();
    const auto list = platform::archivedObject<QMMarkerList>(metadata["QMMarkerList"]);
    if (!list || original < 1 || std::abs(original - rate) < 1e-4 * rate)
        return;
    metadata["QMMarkerList"] = platform::archivedValue(
        std::make_shared<QMMarkerList>(QMMarkerList::scaledMarkers(list->markers(), rate / original)));
    metadata["QMOriginalSampleRate"] = rate; // by which they are counted from now on
}

} // namespace

Result<QMMp3Reader::Tracks> QMMp3Reader::readSoundFromFile(const QString &path, QVariantMap &metadata,
                                                           QMProcessing &task) {
    const auto tool = findCodecTool("mpg123");
    if (!tool)
        return tool.error();
    const QString file = QFileInfo(path).absoluteFilePath();
    // It would end at the first damage otherwise, as if that were the end of the sound.
    const QStringList options = {"--no-control", "--resync-limit", "-1"};
    const auto text =
        textFromTool(*tool, options + QStringList{"--verbose", "--test", "-n", "1", file}, task);
    if (!text)
        return text.error();
    const std::optional<Stream> stream = streamFromText(*text);
    if (!stream)
        return platform::errorWithText(
            tr("mpg123 reported an error. This is probably not a valid MPEG file."));

    // Files that were put together may change their form on the way.
    const QMSoundQuality &quality = stream->quality;
    const QStringList form = {"--quiet",
                              "-e",
                              "f32",
                              "--rate",
                              QString::number(quality.rate()),
                              quality.channels() == 1 ? "--mono" : "--stereo"};
    const auto sound =
        soundFromTool(*tool, options + form + QStringList{"-s", file}, quality, stream->seconds, task);
    if (!sound)
        return sound.error();

    metadata = withMp3Settings(stream->metadata);
    metadata.insert(readMp3Tags(path));
    moveMarkers(metadata, quality.rate());
    if (!stream->metadata.contains("QMBitrate")) {
        const double seconds = double(std::max<int64_t>(sound->length(), 1)) / quality.rate();
        metadata["QMBitrate"] = QString::number(int(double(QFileInfo(path).size()) / (seconds * 125)));
    }
    return Tracks{QMTrack::trackForSound(QMSound::soundWithData(*sound))};
}
