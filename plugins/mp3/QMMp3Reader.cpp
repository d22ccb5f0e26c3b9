#include "plugins/mp3/QMMp3Reader.h"

#include "framework/formats/CodecTools.h"
#include "framework/formats/QMSoundFormatFile.h"
#include "framework/formats/QMid3Converter.h"
#include "framework/model/CTempFile.h"
#include "framework/model/QMDataFragment.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMProcessing.h"
#include "platform/base/Errors.h"
#include "plugins/mp3/Mp3Settings.h"
#include "plugins/mp3/Mp3Tags.h"
#include "plugins/shared/MpegFrames.h"

#include <QRegularExpression>
#include <algorithm>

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

/// How good the encoder was told to be. Where only the mean rate is known, rather too good than too bad.
int vbrQuality(const std::optional<MpegInfo> &info, double stereoRate) {
    if (info && info->vbrQuality)
        return *info->vbrQuality;
    constexpr double MeanRates[] = {235, 207, 182, 170}; // from which on it was 0, 1, 2 or 3
    return int(std::ranges::find_if(MeanRates, [&](double mean) { return stereoRate >= mean; }) - MeanRates);
}

std::optional<MpegInfo> infoOf(CFile &file) {
    constexpr int64_t LongestFrame = 2881;
    file.SetMarker(Mp3Audio::in(file).start);
    return MpegInfo::in(file.ReadBytes(LongestFrame));
}

} // namespace

Result<QMMp3Reader::Tracks> QMMp3Reader::readSoundFromFile(const QString &givenPath, QVariantMap &metadata,
                                                           QMProcessing &task) try {
    const auto tool = findCodecTool("mpg123");
    if (!tool)
        return tool.error();
    const QString path = QFileInfo(givenPath).absoluteFilePath();
    const auto text = textFromTool(*tool, {"--no-control", "--verbose", "--test", "-n", "1", path}, task);
    if (!text)
        return text.error();
    const std::optional<Stream> stream = streamFromText(*text);
    if (!stream)
        return platform::errorWithText(
            tr("mpg123 reported an error. This is probably not a valid MPEG file."));
    CFile file(CFileRec(path), CFile::ReadOnly);
    const Mp3Audio audio = Mp3Audio::in(file);
    const MpegFrames frames = MpegFrames::find(file, audio.start, audio.end);
    const auto mended = frames.mendedCopy(file, task);
    if (!mended)
        return mended.error();
    if (*mended)
        notePartsMissing();

    const QMSoundQuality &quality = stream->quality;
    const QStringList arguments = {
        "--no-control", "--quiet", "-e", "f32",
        // It would end at the first damage otherwise, as if that were the end of the sound.
        "--resync-limit", "-1",
        // Files that were put together may change their form on the way.
        "--rate", QString::number(quality.rate()), quality.channels() == 1 ? "--mono" : "--stereo", "-s",
        *mended ? (*mended)->GetFileRec().GetFullName() : path};
    const auto sound = soundFromTool(*tool, arguments, quality, stream->seconds, task);
    if (!sound)
        return sound.error();

    metadata = withMp3Settings(stream->metadata);
    metadata.insert(readMp3Tags(path));
    QMid3Converter::moveMarkers(metadata, quality.rate());
    const double seconds = double(std::max<int64_t>(sound->length(), 1)) / quality.rate();
    const double meanRate = double(file.GetStreamLength()) / (seconds * 125);
    if (metadata["QMLameencodingtype"] == 0 && !frames.haveOneRate)
        metadata["QMLameencodingtype"] = 2; // mpg123 only knows the first frame where the file doesn't say
    if (!stream->metadata.contains("QMBitrate") || !frames.haveOneRate)
        metadata["QMBitrate"] = QString::number(int(meanRate));
    if (metadata["QMLameencodingtype"] == 2)
        metadata["QMVbrquality"] = vbrQuality(infoOf(file), meanRate * 2 / quality.channels());
    return Tracks{QMTrack::trackForSound(QMSound::soundWithData(*sound))};
} catch (const QMStorageError &error) {
    return platform::errorWithText(error.what());
}
