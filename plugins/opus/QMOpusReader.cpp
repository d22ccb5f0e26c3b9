#include "plugins/opus/QMOpusReader.h"

#include "framework/formats/CodecTools.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/TrackFiller.h"
#include "framework/model/CTempFile.h"
#include "framework/model/QMDataFragment.h"
#include "platform/base/Errors.h"
#include "plugins/opus/OpusPieces.h"
#include "plugins/opus/QMOpusFormat.h"
#include "plugins/shared/ChannelOrder.h"
#include "plugins/shared/OpusPages.h"

#include <QRegularExpression>
#include <algorithm>
#include <cmath>

using platform::Result;

namespace {

/// Returns the first number behind a text, or 0 if there is none.
double numberBehind(const QString &text, const QString &name) {
    return QRegularExpression(QRegularExpression::escape(name) + R"(\s*([\d.]+))")
        .match(text)
        .captured(1)
        .toDouble();
}

/// Returns the total duration of all consecutive streams in the file.
double secondsFrom(const QString &text) {
    static const QRegularExpression length(R"(\tPlayback length: (\d+)m:([\d.]+)s)");
    double seconds = 0;
    for (auto found = length.globalMatch(text); found.hasNext();) {
        const QRegularExpressionMatch match = found.next();
        seconds += match.captured(1).toInt() * 60 + match.captured(2).toDouble();
    }
    return seconds;
}

/// Returns the common number of channels. If the streams differ, all become mono or stereo.
int channelsFrom(const QString &text) {
    static const QRegularExpression line(R"(\tChannels: (\d+))");
    int least = 0, most = 0;
    for (auto found = line.globalMatch(text); found.hasNext();) {
        const int channels = found.next().captured(1).toInt();
        least = least ? std::min(least, channels) : channels;
        most = std::max(most, channels);
    }
    return least == most && most <= QMOpusFormat::MostChannels ? std::max(most, 1) : 2;
}

/// Returns the bit rate that opusenc chooses if it isn't told one. It adds up one for each stream in the
/// file, which contains one or two channels.
int usualBitRate(double soundRate, int channels) {
    constexpr double Streams[] = {1, 1.5, 2.5, 3, 4, 5, 5.5, 6.5}; // in relation to one channel
    const double ofOneChannel = soundRate < 44100 ? 17 + soundRate / 1000 : 64;
    return int(ofOneChannel * Streams[std::clamp(channels, 1, QMOpusFormat::MostChannels) - 1]);
}

/// Returns the settings with which the file was encoded, as far as they are known.
QVariantMap encodingOf(const OggSound &sound, int channels, const OpusPages &pages) {
    const QString options = QString::fromUtf8(valueBehind("ENCODER_OPTIONS=", sound.comments));
    int bitRate = int(numberBehind(options, "--bitrate"));
    if (bitRate == 0 && valueBehind("ENCODER=", sound.comments).startsWith("opusenc"))
        bitRate = usualBitRate(QMOpusFormat::rateOf(sound), channels);
    if (const int guess = int(std::lround(pages.bitRate)); bitRate == 0)
        bitRate = channels > 2 ? guess : QMOpusFormat::bitRateNearestTo(guess);
    const bool isConstrained =
        options.contains("--cvbr") || options.contains("--hard-cbr") || pages.hasOneRate;
    return {{key::Codec, "Ogg Opus"},
            {key::BitDepth, 16},
            {"QMOpusencodingtype", isConstrained ? 0 : 1},
            {key::BitRate, bitRate}};
}

/// Creates tracks from the output of the tool. The channels keep the order of the file, and gaps become
/// silence.
class Filler {
public:
    Filler(const QMSoundQuality &quality, const std::vector<OpusPages::Hole> &holes) :
        _quality(quality), _order(channelsInOgg(quality.channels())), _holes(holes), _tracks(quality) {}

    void add(std::span<std::byte> frames) {
        if (_order.size() > 2)
            reorder(frames);
        for (; _hole < _holes.size(); _hole++) {
            const int64_t before = std::max<int64_t>(framesOf(_holes[_hole].position) - _position, 0);
            if (before * _quality.sample() > int64_t(frames.size()))
                break;
            addWhole(frames.first(size_t(before * _quality.sample())));
            frames = frames.subspan(size_t(before * _quality.sample()));
            _tracks.addMissing(framesOf(_holes[_hole].frames));
        }
        addWhole(frames);
    }
    QMSoundFormatReader::Tracks finish() { return _tracks.finish(); }

private:
    /// Converts frames to the rate of the sound.
    int64_t framesOf(int64_t opusFrames) const {
        return std::llround(double(opusFrames) * _quality.rate() / 48000);
    }
    void addWhole(std::span<const std::byte> frames) {
        _tracks.add(frames);
        _position += int64_t(frames.size()) / _quality.sample();
    }
    void reorder(std::span<std::byte> frames) const {
        std::vector<float> frame(_order.size());
        auto *samples = reinterpret_cast<float *>(frames.data());
        for (auto *end = samples + frames.size() / sizeof(float); samples < end; samples += frame.size()) {
            std::copy_n(samples, frame.size(), frame.begin());
            for (size_t i = 0; i < frame.size(); i++)
                samples[i] = frame[size_t(_order[i])];
        }
    }

    const QMSoundQuality _quality;
    const std::vector<int> _order;
    const std::vector<OpusPages::Hole> _holes;
    size_t _hole = 0;      ///< the index of the next gap
    int64_t _position = 0; ///< in the output of the tool
    TrackFiller _tracks;
};

} // namespace

Result<QMOpusReader::Tracks> QMOpusReader::readSoundFromFile(const QString &path, QVariantMap &metadata,
                                                             QMProcessing &task) try {
    const auto informer = findCodecTool("opusinfo", "opus-tools"),
               decoder = findCodecTool("opusdec", "opus-tools");
    for (const auto *tool : {&informer, &decoder})
        if (!*tool)
            return tool->error();
    QString file = QFileInfo(path).absoluteFilePath();
    const auto text = textFromTool(*informer, {file}, task);
    if (!text)
        return text.error();
    static const QRegularExpression stream(R"(\nOpus stream \d+:\n)");
    const QString streams = text->mid(std::max<qsizetype>(text->indexOf(stream), 0));
    const std::optional<OggSound> said = OggSound::read(path);
    if (!said || !streams.contains(stream))
        return platform::errorWithText(tr("Not an Opus file"));

    const QMSoundQuality quality(QMOpusFormat::rateOf(*said), 4, channelsFrom(streams));
    QStringList arguments = {"--float", "--rate", QString::number(int(quality.rate()))};
    if (quality.channels() == 2)
        arguments += "--force-stereo";
    OpusPages pages = OpusPages::read(path);
    if (!pages.holes.empty() || pages.isDamaged)
        notePartsMissing();
    metadata = encodingOf(*said, quality.channels(), pages);
    readVorbisComments(said->comments, quality.rate(), metadata, CommentName::Description);
    for (const FilePart part : said->others)
        notePart(metadata, part);

    const auto mended = pages.mendedCopy(path);
    if (!mended)
        return mended.error();
    if (*mended) {
        file = (*mended)->GetFileRec().GetFullName();
        pages = OpusPages::read(file);
    }
    const std::optional<SoundPieces> pieces = opusPieces(file, pages, *decoder, arguments, quality);
    if (const std::optional<QMSoundData> sound = pieces ? pieces->decode(task) : std::nullopt)
        return Tracks{trackForChannels(*sound, tracksInFile(0, quality.channels()).front())};
    Filler tracks(quality, pages.holes);
    if (Result<> read =
            readFromTool(*decoder, arguments + QStringList{file, "-"}, quality, secondsFrom(streams), task,
                         [&](std::span<std::byte> frames) { tracks.add(frames); });
        !read)
        return read.error();
    return tracks.finish();
} catch (const QMStorageError &error) {
    return platform::errorWithText(error.what());
}
