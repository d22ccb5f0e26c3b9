#include "plugins/ffmpeg/QMFFMpegReader.h"

#include "framework/formats/CodecTools.h"
#include "framework/formats/FileParts.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/OtherSounds.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/model/CTempFile.h"
#include "framework/model/PackedFragment.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMProcessing.h"
#include "platform/base/Errors.h"
#include "plugins/ffmpeg/FileTags.h"
#include "plugins/ffmpeg/FilmStill.h"
#include "plugins/ffmpeg/MediaSettings.h"
#include "plugins/shared/MpegFrames.h"

#include <QRegularExpression>
#include <algorithm>

using platform::Result;

namespace {

/// Returns the common quality for all sounds of a file.
QMSoundQuality qualityOf(const std::vector<Media::Stream> &sounds) {
    constexpr double LeastRate = 8000;
    double rate = LeastRate;
    int channels = 1;
    for (const Media::Stream &sound : sounds) {
        rate = std::max(rate, sound.rate);
        channels = std::max(channels, std::min(sound.channels, 2));
    }
    return {rate, 4, channels};
}

/// Returns the longest plausible gap in seconds. Larger jumps of time aren't gaps.
int mostSilence(const Media &media) {
    constexpr double Least = 600, Most = 12 * 3600;
    double seconds = Least;
    for (const Media::Stream &stream : media.streams)
        if (stream.kind == "video" && !stream.isCover)
            seconds = std::max(seconds, std::min(stream.seconds, Most));
    return int(seconds);
}

/// Returns the filter by which ffmpeg mixes the sounds. Missing parts of a damaged sound, and the time before
/// a sound that begins later than the picture, become silence, so that the rest keeps its position. The total
/// duration of this silence is limited.
QString mixOf(const std::vector<Media::Stream> &sounds, const MediaKind &kind, bool isFilm, int silence) {
    // CAF files can't have gaps, and ffmpeg writes wrong times for packets of FLAC into them.
    if (kind.tags == MediaKind::Tags::Caf && sounds.front().codec == "flac")
        return QString("[0:%1]asetpts=N/SR/TB").arg(sounds.front().index);
    // Packets of WMA begin in the middle of a frame, so their times do, too.
    const QString inPlace =
        QString(R"(asetpts=min((%1+NB_CONSUMED_SAMPLES/SR)/TB\,PTS),aresample=async=1:min_hard_comp=%2%3)")
            .arg(silence)
            .arg(kind.tags == MediaKind::Tags::Asf ? "0.1" : "0.02", isFilm ? ":first_pts=0" : "");
    QString filter, mixed;
    for (const Media::Stream &sound : sounds) {
        filter += QString("[0:%1]%2[s%1];").arg(sound.index).arg(inPlace);
        mixed += QString("[s%1]").arg(sound.index);
    }
    if (sounds.size() == 1)
        return QString("[0:%1]%2").arg(sounds.front().index).arg(inPlace);
    return QString("%1%2amix=inputs=%3:normalize=0").arg(filter, mixed).arg(sounds.size());
}

/// Returns the size of the samples that ffmpeg should deliver: integers take less time and space, and 4 means
/// floats.
int bytesOf(const std::vector<Media::Stream> &sounds, const QMSoundQuality &quality) {
    const Media::Stream &sound = sounds.front();
    const bool isMixed =
        sounds.size() > 1 || sound.rate != quality.rate() || sound.channels != quality.channels();
    const bool isInteger = sound.codec == "alac" || sound.codec.startsWith("pcm_s");
    return isMixed || !isInteger || sound.bits < 8 || sound.bits > 24 ? 4 : sound.bits <= 16 ? 2 : 3;
}

/// Returns the length from the container, or -1 if it is unknown. A complete sound isn't shorter.
int64_t framesOf(const std::vector<Media::Stream> &sounds, const QMSoundQuality &quality, bool isFilm) {
    double seconds = -1;
    for (const Media::Stream &sound : sounds)
        if (sound.frames >= 0)
            seconds =
                std::max(seconds, double(sound.frames + (isFilm ? sound.first : -sound.first)) / sound.rate);
    return seconds < 0 ? -1 : std::llround(seconds * quality.rate());
}

/// Returns whether that length is exact. It may lack the last fragment of a film. Of a sound without a
/// picture, it lacks as much as the sound begins late.
bool isLengthExact(const std::vector<Media::Stream> &sounds, bool isFilm) {
    return std::ranges::none_of(
        sounds, [&](const Media::Stream &sound) { return isFilm ? sound.isInFragments : sound.first > 0; });
}

/// Removes the frames that an encoder has added around the sound, unless the extent belongs to another sound.
QMSoundData withoutPadding(const QMSoundData &sound, Extent extent) {
    constexpr int64_t MostPadding = 1 << 14;
    const int64_t rest = sound.length() - extent.first - extent.frames;
    if (extent.frames < 0 || extent.first > MostPadding || rest < 0 || rest > MostPadding)
        return sound;
    return sound.part(extent.first, extent.first + extent.frames);
}

uint32_t codeOf(const QString &name) {
    return name == "aac"             ? codec::Aac
           : name == "alac"          ? codec::Alac
           : name == "adpcm_ima_qt"  ? codec::Ima
           : name == "pcm_mulaw"     ? codec::ULaw
           : name == "pcm_alaw"      ? codec::ALaw
           : name.startsWith("pcm_") ? codec::Pcm
                                     : 0;
}

/// Returns the name of a codec for the user.
QString nameOf(const QString &name) {
    const uint32_t code = codeOf(name);
    if (code == codec::Pcm)
        return QMSoundFormat::stringForFormat(code);
    if (code)
        return nameOfCodec(code);
    return name == "wmalossless"     ? QMFFMpegReader::tr("Windows Media Audio Lossless")
           : name == "wmapro"        ? QMFFMpegReader::tr("Windows Media Audio Professional")
           : name == "wmavoice"      ? QMFFMpegReader::tr("Windows Media Audio Voice")
           : name.startsWith("wmav") ? QCoreApplication::translate("QMSoundFormat", name.toUtf8().constData())
                                     : name.toUpper();
}

bool isLossless(const QString &name) {
    return codeOf(name) == codec::Pcm || codeOf(name) == codec::Alac ||
           QStringList{"flac", "wmalossless", "truehd", "mlp"}.contains(name);
}

/// Returns the codec for saving in the same kind of file: the same one if possible, and otherwise one that is
/// equally lossless or lossy.
uint32_t codecFor(const QString &name, const MediaKind &kind) {
    const uint32_t same = codeOf(name);
    return std::ranges::find(kind.codecs, same) != kind.codecs.end() ? same
           : isLossless(name)                                        ? codec::Alac
                                                                     : codec::Aac;
}

/// Returns whether the sound can be saved in its present encoding.
bool canWrite(const Media::Stream &sound, const MediaKind &kind) {
    if (kind.codecs.empty())
        return isLossless(sound.codec) || sound.codec == "wmav1" || sound.codec == "wmav2";
    return codecFor(sound.codec, kind) == codeOf(sound.codec) && !sound.profile.startsWith("HE-");
}

/// Fills gaps in plain AAC, whose frames have no times. Returns null if there are none.
Result<std::unique_ptr<CTempFile>> mendedCopy(const QString &path, QMProcessing &task) {
    CFile file(CFileRec(path), CFile::ReadOnly);
    return MpegFrames::find(file, 0, file.GetStreamLength()).mendedCopy(file, task);
}

/// Returns whether messages of ffmpeg report damage. Decoders of WMA ignore missing packets, so only the
/// inserted silence shows them. Covers may be damaged, or of another kind than the file says.
bool tellsOfDamage(const QString &words, bool isWma) {
    const QRegularExpression line(
        QString(R"(^(?!\[(png|mjpeg|gif|bmp|tiff|webp) @)(\[[^]]+ @ \w+\] )*\[(error\]|fatal\]%1))")
            .arg(isWma ? R"(|verbose\] adding \d+ audio samples of silence)" : ""),
        QRegularExpression::MultilineOption);
    return line.match(words).hasMatch();
}

/// Returns why ffmpeg delivered no sound. The last of its messages only say that it failed.
platform::Error lastErrorIn(const QString &words, const platform::Error &otherwise) {
    static const QRegularExpression line(R"(\[(?:error|fatal)\] (.+)$)", QRegularExpression::MultilineOption);
    QString last;
    for (const QRegularExpressionMatch &error : line.globalMatch(words))
        last = error.captured(1);
    return last.isEmpty() || otherwise.isCancelled() ? otherwise : platform::errorWithText(last);
}

/// Lets ffmpeg count the bytes of a sound's packets while it decodes them. Headers may only know the bit rate
/// that was asked for, or that of the first part.
QStringList countingBytesOf(const Media::Stream &sound) {
    const QString index = QString("0:%1").arg(sound.index);
    // ffmpeg 7 takes no packet of AAC in a CAF file for a key frame, and would leave out all of them.
    return {"-progress", "pipe:2", "-y", "-map", index, "-c", "copy", "-copyinkf", "-f", "data", "/dev/null"};
}

/// Returns the mean bit rate of these packets for a sound that lasts so long. It is 0 if they weren't
/// counted, or not to the end.
int bitRateIn(const QString &words, double seconds) {
    if (seconds <= 0 || !words.contains("progress=end"))
        return 0;
    const double bytes = words.section("total_size=", -1).section('\n', 0, 0).toDouble();
    return int(std::min(8 * bytes / seconds, 1e9));
}

/// Returns how the sound is encoded, for the user and for saving it again.
QVariantMap encodingOf(const Media::Stream &sound, const MediaKind &kind) {
    const bool keepsAll = isLossless(sound.codec);
    const uint32_t code = codecFor(sound.codec, kind);
    QVariantMap metadata = {{key::Codec, nameOf(sound.codec)}};
    if (keepsAll)
        metadata[key::BitDepth] = std::clamp(sound.bits, 8, 32);
    else if (kind.codecKey.isEmpty() || code == codec::ULaw || code == codec::ALaw)
        metadata[key::BitDepth] = 16;
    if (!kind.codecKey.isEmpty())
        metadata[kind.codecKey] = qint64(code);
    if (kind.format.canWrite && !canWrite(sound, kind))
        notePart(metadata, FilePart::Encoding);
    if (keepsAll && sound.bits > (sound.codec.startsWith("pcm_f") ? 32 : 24))
        notePart(metadata, FilePart::FineSamples);
    if (kind.tags == MediaKind::Tags::Asf) {
        metadata[MediaKind::WmaVersion] = sound.codec == "wmav1" ? 1 : 2;
        if (keepsAll)
            metadata[MediaKind::LosslessWma] = true;
    }
    return metadata;
}

bool isProtected(const std::vector<Media::Stream> &sounds) {
    return std::ranges::any_of(
        sounds, [](const Media::Stream &sound) { return sound.tag == "drms" || sound.tag == "enca"; });
}

/// Returns whether saving will replace several sounds or channels by one in stereo.
bool hasMoreThanStereo(const std::vector<Media::Stream> &sounds) {
    return sounds.size() > 1 || sounds.front().channels > 2;
}

/// Notes the sounds that aren't played. In a film they are kept, because they belong to its picture; other
/// files lose them.
void noteOthers(const Media &media, QVariantMap &metadata) {
    std::vector<OtherSound> others;
    for (const Media::Stream &other : media.otherSounds()) {
        const auto isBefore = [&](const Media::Stream &stream) {
            return stream.kind == "audio" && stream.index <= other.index;
        };
        others.push_back({int(std::ranges::count_if(media.streams, isBefore)),
                          other.tags["language"].toString(), other.tags["title"].toString()});
    }
    noteOtherSounds(metadata, others);
    if (!others.empty() && !media.hasPicture())
        notePart(metadata, FilePart::OtherSounds);
}

/// Notes subtitles and data, which are kept as long as there is a picture.
void noteSubtitlesAndData(const Media &media, QVariantMap &metadata) {
    const auto note = media.hasPicture() ? notePartOfFilm : notePart;
    for (const Media::Stream &stream : media.streams)
        if (stream.kind == "subtitle")
            note(metadata, FilePart::Subtitles);
        else if (stream.isOwnData() && media.hasPicture())
            notePartOfFilm(metadata, FilePart::Data);
}

/// Lets ffmpeg begin films of other kinds with this picture, to learn which of them refuse it.
QStringList notForFilm(const QString &path, const MediaKind &kind, QMProcessing &task) {
    QStringList muxers = {"mp4", "mov"};
    muxers.removeIf([&](const QString &muxer) {
        const QStringList begin = {"-map", "0:V", "-c", "copy", "-t", "0", "-f", muxer, "/dev/null"};
        return muxer == kind.muxer.value(0) || runFFMpeg(openingOnly(path) + begin, task);
    });
    return muxers;
}

/// Notes the mean bit rate, and the one for saving the sound again. That is the one that was asked for,
/// unless another program has probably encoded the sound since: the mean is rarely much higher.
void noteBitRate(const Media::Stream &sound, int askedFor, const MediaKind &kind, QVariantMap &metadata) {
    if (isLossless(sound.codec) || sound.bitRate <= 0)
        return;
    metadata[key::BitRate] = sound.bitRate / 1000;
    if (!kind.rateKey.isEmpty())
        metadata[kind.rateKey] = sound.bitRate < 2 * askedFor ? askedFor : sound.bitRate;
}

} // namespace

/// Everything that is read before the sound.
struct QMFFMpegReader::Head {
    Media media;
    std::vector<Media::Stream> sounds;
    QMSoundQuality quality;
    Extent extent;
};

/// Converts the extent to the rate of the decoded sound. The file's own rate may be lower than any supported
/// one.
void QMFFMpegReader::scaleExtent(Head &head) {
    double rate = 0;
    for (const Media::Stream &sound : head.sounds)
        rate = std::max(rate, sound.rate);
    const double scale = head.quality.rate() / rate;
    Extent &extent = head.extent;
    extent.first = std::llround(double(extent.first) * scale);
    if (extent.frames > 0)
        extent.frames = std::llround(double(extent.frames) * scale);
}

Result<QMFFMpegReader::Head> QMFFMpegReader::readHead(const QString &path, QVariantMap &metadata,
                                                      QMProcessing &task) const {
    const Result<Media> media = Media::read(path, task, _kind.demuxer);
    if (!media)
        return media.error();
    const std::vector<Media::Stream> sounds = media->sounds();
    if (sounds.empty())
        return platform::errorWithText(tr("There is no sound in this file."));
    if (isProtected(sounds))
        return platform::errorWithText(tr("This file is protected against copying, and cannot be opened."));
    Head head{*media, sounds, qualityOf(sounds), {}};
    metadata = encodingOf(sounds.back(), _kind);
    if (const auto tags = FileTags::of(_kind))
        head.extent = tags->read(path, *media, head.quality.rate(), metadata);
    scaleExtent(head);
    noteBitRate(sounds.back(), head.extent.bitRate, _kind, metadata);
    addProbedTags(*media, metadata);
    if (const QVariantMap facts = media->facts(); !facts.isEmpty())
        metadata[MediaKind::Facts] = facts;
    metadata[key::MarkerRate] = head.quality.rate();
    if (media->hasPicture())
        noteFilm(metadata, path);
    if (!sounds.back().tags.isEmpty())
        metadata[MediaKind::SoundTags] = sounds.back().tags;
    if (hasMoreThanStereo(sounds))
        metadata[QMSoundFormat::MoreThanStereo] = true;
    noteOthers(*media, metadata);
    noteSubtitlesAndData(*media, metadata);
    return head;
}

Result<QVariantMap> QMFFMpegReader::readMetadata(const QString &path, QMProcessing &task) const {
    QVariantMap metadata;
    if (const Result<Head> head = readHead(path, metadata, task); !head)
        return head.error();
    return metadata;
}

/// Decodes the sound as ffmpeg delivers it.
Result<QMSoundData> QMFFMpegReader::decode(const QString &path, Head &head, QMProcessing &task) try {
    const auto tool = findCodecTool("ffmpeg");
    if (!tool)
        return tool.error();
    // Films may have silence before their sound, which isn't damage.
    const bool isWma = _kind.tags == MediaKind::Tags::Asf && !head.media.hasPicture();
    const auto mended = _kind.tags == MediaKind::Tags::Adts ? mendedCopy(path, task) : nullptr;
    if (!mended)
        return mended.error();
    if (*mended)
        notePartsMissing();
    const QMSoundQuality &quality = head.quality;
    const QStringList opening =
        openingOnly(*mended ? (*mended)->GetFileRec().GetFullName() : path, _kind.demuxer);
    const int bytes = bytesOf(head.sounds, quality);
    Media::Stream &last = head.sounds.back();
    QString words;
    const auto decodeFile = [&](const QStringList &options = {}) {
        // Decoders of AAC have so much to say of damage in detail that the errors would get lost.
        QStringList arguments = {"-nostdin", "-nostats", "-v", isWma ? "level+verbose" : "level+error"};
        arguments += {"-max_error_rate", "1"}; // accepts any number of errors
        arguments += options + opening;
        const QString mix = mixOf(head.sounds, _kind, head.media.hasPicture(), mostSilence(head.media));
        arguments += {"-filter_complex", mix + "[mix]"};
        if (!isLossless(last.codec) && !_kind.rateKey.isEmpty())
            arguments += countingBytesOf(last);
        arguments += {"-map", "[mix]", "-ar", QString::number(std::lround(quality.rate()))};
        const QString samples = bytes == 2 ? "s16le" : bytes == 3 ? "s24le" : "f32le";
        arguments += {"-ac", QString::number(quality.channels()), "-f", samples};
        arguments += {"-flush_packets", "0", "-"}; // otherwise ffmpeg would write each packet separately
        return soundFromTool(*tool, arguments, {quality.rate(), bytes, quality.channels()},
                             head.media.seconds, task, &words);
    };
    Result<QMSoundData> sound = decodeFile();
    // Garbage may look like a change of the channels, and ffmpeg would end where it fails to follow that.
    if (_kind.isMp4() && words.contains("[aac @"))
        sound = decodeFile({"-reinit_filter", "0"});
    if (words.contains("[opus @")) { // ffmpeg's own decoder makes deafening noise of damaged packets
        QStringList decoders;
        for (const Media::Stream &each : head.sounds)
            if (each.codec == "opus")
                decoders += {QString("-c:%1").arg(each.index), "libopus"};
        notePartsMissing();
        sound = decodeFile(decoders);
    }
    if (!sound)
        return lastErrorIn(words, sound.error());
    if (tellsOfDamage(words, isWma))
        notePartsMissing();
    const double late = head.media.hasPicture() ? double(last.first) / last.rate : 0;
    const double seconds = double(sound->length()) / quality.rate() - late;
    if (const int bitRate = bitRateIn(words, seconds); bitRate > 0)
        last.bitRate = bitRate;
    return bytes < 4 ? PackedFragment::floatsOf(*sound) : sound;
} catch (const QMStorageError &error) {
    return platform::errorWithText(error.what());
}

Result<QMFFMpegReader::Tracks> QMFFMpegReader::readSoundFromFile(const QString &path, QVariantMap &metadata,
                                                                 QMProcessing &task) {
    Result<Head> head = readHead(path, metadata, task);
    if (!head)
        return head.error();
    const bool isFilm = head->media.hasPicture();
    if (isFilm && !metadata.contains(key::Artwork))
        if (const QImage still = filmStill(path, head->media.seconds, task); !still.isNull())
            metadata[key::Artwork] = still;
    const Result<QMSoundData> sound = decode(path, *head, task);
    if (!sound)
        return sound.error();
    noteBitRate(head->sounds.back(), head->extent.bitRate, _kind, metadata);
    const int64_t frames = _kind.isMp4() ? framesOf(head->sounds, head->quality, isFilm) : -1;
    if (constexpr int64_t MostRounding = 4096;
        sound->length() < std::max(frames - MostRounding, head->extent.least))
        notePartsMissing();
    if (sound->length() == 0 && missesParts())
        return platform::errorWithText(tr("The file is damaged, and nothing of its sound can be read."));
    const Extent inFile = {.frames = isLengthExact(head->sounds, isFilm) ? frames : -1};
    const QMSoundData whole = withoutPadding(withoutPadding(*sound, inFile), head->extent);
    if (isFilm) {
        metadata[MediaKind::SecondsInFilm] = double(whole.length()) / head->quality.rate();
        metadata[MediaKind::NotForFilm] = notForFilm(path, _kind, task);
    }
    return Tracks{QMTrack::trackForSound(QMSound::soundWithData(whole))};
}
