#include "plugins/mp3/QMMp3Reader.h"

#include "framework/formats/CodecTools.h"
#include "framework/formats/FileParts.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/QMSoundFormatFile.h"
#include "framework/formats/QMid3Converter.h"
#include "framework/model/CTempFile.h"
#include "framework/model/QMDataFragment.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMProcessing.h"
#include "platform/base/Errors.h"
#include "plugins/mp3/Mp3Pieces.h"
#include "plugins/mp3/Mp3Settings.h"
#include "plugins/mp3/Mp3Tags.h"
#include "plugins/shared/MpegFrames.h"

#include <QRegularExpression>
#include <algorithm>

using platform::Result;

namespace {

struct Stream {
    QMSoundQuality quality;
    QVariantMap metadata;
};

/// Reads the first message of mpg123:
///     MPEG 1.0 L III cbr128 44100 j-s
std::optional<Stream> streamFromText(const QString &text) {
    static const QRegularExpression line(R"(\nMPEG ([\d.]+) L (\w+) \S+ (\d+) (\S+))");
    const QRegularExpressionMatch found = line.match(text);
    const double rate = found.captured(3).toDouble();
    if (rate < 1000)
        return {};
    const QString mode = found.captured(4);
    return Stream{QMSoundQuality(rate, 4, mode == "mono" ? 1 : 2),
                  {{key::Codec, QString("MPEG %1 Layer %2").arg(found.captured(1), found.captured(2))},
                   {key::JointStereo, mode == "j-s"},
                   {key::LameRate, -2},
                   {key::BitDepth, 16}}};
}

Result<QMSoundData> decodeInOnePiece(const QString &tool, const QString &path, const QMSoundQuality &quality,
                                     double seconds, QMProcessing &task) {
    const QStringList arguments = {
        "--no-control", "--quiet", "-e", "f32",
        // Without this, mpg123 would treat the first damage as the end of the sound.
        "--resync-limit", QString::number(MostBetweenFrames),
        // Files that were joined may change their format.
        "--rate", QString::number(quality.rate()), quality.channels() == 1 ? "--mono" : "--stereo", "-s",
        path};
    return soundFromTool(tool, arguments, quality, seconds, task);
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
    if (*mended || frames.isCutOff)
        notePartsMissing();

    const QMSoundQuality &quality = stream->quality;
    const std::optional<SoundPieces> pieces = *mended ? std::nullopt : mp3Pieces(path, quality, frames);
    std::optional<QMSoundData> sound = pieces ? pieces->decode(task) : std::nullopt;
    if (!sound) {
        const QString whole = *mended ? (*mended)->GetFileRec().GetFullName() : path;
        const auto decoded = decodeInOnePiece(*tool, whole, quality, frames.seconds, task);
        if (!decoded)
            return decoded.error();
        sound = *decoded;
    }

    metadata = withMp3Settings(stream->metadata);
    metadata.insert(mp3EncodingOf(frames));
    metadata.insert(readMp3Tags(path));
    if (!metadata[key::Codec].toString().endsWith(" III"))
        notePart(metadata, FilePart::Encoding);
    QMid3Converter::moveMarkers(metadata, quality.rate());
    return Tracks{QMTrack::trackForSound(QMSound::soundWithData(*sound))};
} catch (const QMStorageError &error) {
    return platform::errorWithText(error.what());
}
