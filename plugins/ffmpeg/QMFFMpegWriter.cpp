#include "plugins/ffmpeg/QMFFMpegWriter.h"

#include "framework/formats/MetadataKeys.h"
#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/QMid3Converter.h"
#include "framework/model/QMDataFragment.h"
#include "framework/services/QMTaskController.h"
#include "platform/base/Errors.h"
#include "platform/system/FileTypes.h"
#include "platform/system/UserDefaults.h"
#include "plugins/ffmpeg/CafFile.h"
#include "plugins/ffmpeg/MarkerChapters.h"

using platform::Result;

/// The format of the samples for ffmpeg, and the arguments for encoding them.
struct QMFFMpegWriter::Encoding {
    int bits;
    QStringList arguments;
    bool isLossless = false;
};

QMFFMpegWriter::Encoding QMFFMpegWriter::encodingFor(const QMSoundQuality &quality) const {
    const int most = 8 * quality.bytes(), depth = std::min(_metadata[key::BitDepth].toInt(), most);
    const int bytes = std::clamp((depth + 7) / 8, 1, 4);
    if (_kind.codecs.empty()) {
        // No encoder supports this codec, so the samples are stored without compression.
        if (isLosslessWma())
            return {std::max(8 * bytes, 16),
                    {"-c:a", bytes <= 2   ? "pcm_s16le"
                             : bytes == 3 ? "pcm_s24le"
                                          : "pcm_f32le"},
                    true};
        constexpr int Least = 24'000; // the lowest rate that the encoder supports
        const int bitRate = _metadata[key::BitRate].toInt();
        return {most,
                {"-c:a", _metadata[MediaKind::WmaVersion].toInt() == 1 ? "wmav1" : "wmav2", "-b:a",
                 QString::number(bitRate > 0 ? std::max(bitRate * 1000, Least) : 128'000)}};
    }
    switch (_kind.codecFor(_metadata)) {
    case codec::Alac:
        return {depth <= 16 ? 16 : 24, {"-c:a", "alac", "-sample_fmt", depth <= 16 ? "s16p" : "s32p"}, true};
    case codec::Pcm: {
        const char *const names[] = {"pcm_s8", "pcm_s16le", "pcm_s24le", "pcm_f32le"};
        return {8 * bytes, {"-c:a", names[bytes - 1]}, true};
    }
    case codec::Ima:
        return {16, {"-c:a", "adpcm_ima_qt"}, true};
    case codec::ULaw:
        return {16, {"-c:a", "pcm_mulaw"}};
    case codec::ALaw:
        return {16, {"-c:a", "pcm_alaw"}};
    }
    return {most, {"-c:a", "aac", "-b:a", QString::number(_metadata[_kind.rateKey].toInt())}};
}

/// The times in a film are exact to the frame of its sound.
QStringList muxerArguments(const MediaKind &kind, double rate) {
    QStringList arguments = {"-f"};
    arguments += kind.muxer;
    if (kind.isMp4())
        arguments += {"-movie_timescale", QString::number(std::lround(rate))};
    return arguments;
}

std::unique_ptr<CTempFile> chaptersFor(const QVariantMap &metadata, double rate, int64_t frames) {
    const QByteArray text = chapterFile(markersIn(metadata), rate, frames);
    if (text.isEmpty())
        return nullptr;
    auto file = std::make_unique<CTempFile>();
    file->Store(text.constData(), 0, text.size());
    return file;
}

/// Stores the task, so that the user can cancel while a film is being analysed.
Result<> QMFFMpegWriter::writeNewFile(const Tracks &tracks, const QString &path, const QVariantMap &metadata,
                                      QMProcessing &task) {
    _task = &task;
    return QMToolWriter::writeNewFile(tracks, path, metadata, task);
}

static QString languageIn(const QVariantMap &tags) { return tags["language"].toString(); }

Result<> QMFFMpegWriter::startWriteFile(const QString &path, const QVariantMap &metadata) {
    _path = QFileInfo(path).absoluteFilePath();
    _metadata = metadata;
    _languages = {languageIn(metadata[MediaKind::SoundTags].toMap())};
    return {};
}

/// In fragments, subtitles don't contain their duration, so each lasts until the next one. Each needs a
/// different time.
const QStringList SubtitleArguments = {
    "-c:s", "copy", "-bsf:s",
    "setts=ts=max(TS\\,PREV_OUTDTS+1):duration=if(gt(DURATION\\,0)\\,DURATION"
    "\\,if(eq(NEXT_PTS\\,NOPTS)\\,1\\,max(NEXT_PTS-PTS\\,1)))"};

/// The other sounds follow the new one. QuickTime films may contain codecs that other films don't support.
QStringList QMFFMpegWriter::argumentsFor(const std::vector<Media::Stream> &otherSounds) const {
    const QStringList known = {"aac", "ac3", "eac3", "alac", "flac", "opus", "mp3", "mp2", "dts"};
    const bool isQuickTime = _kind.muxer.front() == "mov";
    QStringList arguments = {"-disposition:a:0", "default"};
    for (int number = 1; const Media::Stream &sound : otherSounds) {
        const bool canStay = isQuickTime || known.contains(sound.codec);
        arguments += {"-map", QString("1:%1").arg(sound.index), QString("-c:a:%1").arg(number++),
                      canStay ? "copy" : "alac"};
    }
    return arguments;
}

/// Returns the parts of a film that ffmpeg copies: its picture, its subtitles and the sounds that weren't
/// opened.
Result<QStringList> QMFFMpegWriter::partsOf(const QString &film) {
    QMTaskController none;
    const Result<Media> media = Media::read(film, _task ? *_task : none);
    if (!media && media.error().isCancelled())
        return media.error();
    if (!media || !media->hasPicture())
        return platform::errorWithText(
            tr("The film “%1”, to whose picture this sound belongs, cannot be read.").arg(film));
    QStringList arguments;
    for (const char *kind : {"video", "subtitle"})
        for (const Media::Stream &stream : media->streams)
            if (stream.kind == kind && !stream.isCover) {
                arguments += {"-map", QString("1:%1").arg(stream.index)};
                _languages.insert(_languages.size() - 1, languageIn(stream.tags));
            }
    if (const auto others = media->otherSounds(); !others.empty())
        _otherSounds = argumentsFor(others);
    for (const Media::Stream &other : media->otherSounds())
        _languages += languageIn(other.tags);
    return arguments + QStringList{"-c:v", "copy"} + SubtitleArguments;
}

/// Returns the arguments for the film and the chapters, if there are any, and for the streams to take from
/// them.
Result<QStringList> QMFFMpegWriter::inputArguments(int64_t frames) {
    const QString film = _kind.keepsFilm(_metadata) ? _metadata[key::Film].toString() : QString();
    QStringList inputs, parts;
    if (!film.isEmpty()) {
        const Result<QStringList> ofFilm = partsOf(film);
        if (!ofFilm)
            return ofFilm;
        // The picture may have lost its end. What is left of it is kept.
        inputs = QStringList{"-fflags", "+discardcorrupt"} + openingOnly(film);
        parts = *ofFilm;
    }
    if (!_tags->holdMarkers())
        _chapters = chaptersFor(_metadata, _quality.rate(), frames);
    if (_chapters)
        inputs += openingChapters(_chapters->GetFileRec().GetFullName());
    const QString chapters = !_chapters ? "-1" : film.isEmpty() ? "1" : "2";
    parts += factArguments(_kind.isMp4() ? _metadata[MediaKind::Facts].toMap() : QVariantMap());
    return inputs + parts + QStringList{"-map", "0:a", "-map_chapters", chapters};
}

/// Returns the languages and names of sounds, by which players offer them.
QStringList QMFFMpegWriter::tagArguments() const {
    QStringList arguments;
    const QVariantMap tags = _metadata[MediaKind::SoundTags].toMap();
    for (const char *name : {"language", "title", "handler_name"})
        if (const QString text = tags[name].toString(); _kind.isMp4() && !text.isEmpty())
            arguments += {"-metadata:s:a:0", QString("%1=%2").arg(name, text)};
    return arguments;
}

QStringList QMFFMpegWriter::outputArguments(int64_t frames) {
    if (_kind.tags != MediaKind::Tags::Caf || _kind.codecFor(_metadata) != codec::Aac)
        return muxerArguments(_kind, _rate) + QStringList(_path);
    _isAdts = true;
    return {"-f", "adts", placeToEncode(_path, frames)};
}

/// The run-up, in blocks and in frames of the file.
constexpr int AacBlocks = 8, AacRunUp = AacBlocks * 1024;

Result<> QMFFMpegWriter::startWriteData(int64_t frames, const QMSoundQuality &quality, int64_t &) try {
    const auto tool = findCodecTool("ffmpeg");
    if (!tool)
        return tool.error();
    _quality = quality;
    _metadata.insert(_kind.format.settingsFor(_metadata, quality));
    _rate = _kind.rateFor(_metadata, quality.rate());
    const Encoding encoding = encodingFor(quality);
    if (encoding.isLossless && !platform::UserDefaults::standard().boolean("QMNoDither"))
        setDitheringLevel(encoding.bits);
    _holdsFloats = encoding.isLossless && encoding.bits == 32;
    const Result<QStringList> inputs = inputArguments(frames);
    if (!inputs)
        return inputs.error();

    const QString samples[] = {"u8", "s16le", "s24le", "f32le"};
    QStringList arguments = {"-nostdin", "-v", "error", "-xerror", "-y"};
    arguments += {"-f", samples[encoding.bits / 8 - 1], "-ar", QString::number(std::lround(quality.rate()))};
    arguments += {"-ac", QString::number(quality.channels()), "-i", "pipe:0"};
    arguments += *inputs + encoding.arguments + _otherSounds + tagArguments();
    if (frames == 0) // a recording, whose file grows with it
        arguments += {"-flush_packets", "1"};
    else if (_kind.tags != MediaKind::Tags::Adts && !_kind.codecs.empty() &&
             _kind.codecFor(_metadata) == codec::Aac) // ADTS can't hide the end of the run-up
        _runUp = std::llround(AacRunUp * _quality.rate() / _rate);
    if (_runUp > 0) // It is only encoded, and doesn't get into the file.
        arguments += {"-filter:a:0", QString("asetpts=PTS-%1/TB").arg(AacRunUp / _rate, 0, 'g', 17),
                      "-bsf:a:0", QString("noise=drop=lt(n\\,%1)").arg(AacBlocks)};
    arguments += QStringList{"-ar", QString::number(std::lround(_rate))} + outputArguments(frames);
    if (Result<> started = startTool(*tool, arguments, quality, encoding.bits); !started)
        return started;
    return needsSilence() ? writeSilence() : Result<>();
} catch (const QMStorageError &error) {
    return platform::errorWithText(error.what());
}

/// Writes the run-up before the first block: the beginning of the sound, backwards, and repeated if the block
/// is short. The encoder of AAC makes a part of a sudden start too loud, which would grow to a click when a
/// file is edited several times.
Result<> QMFFMpegWriter::writeBlock(const void *samples, int64_t bytes) {
    if (const int64_t frames = std::exchange(_runUp, 0); frames > 0) {
        const int64_t size = _quality.sample();
        std::vector<std::byte> backwards(size_t(frames * size));
        for (int64_t i = 0; i < frames; i++)
            std::copy_n(static_cast<const std::byte *>(samples) + i * size % bytes, size,
                        backwards.end() - (i + 1) * size);
        _added += frames;
        if (Result<> written = QMToolWriter::writeBlock(backwards.data(), frames * size); !written)
            return written;
    }
    return QMToolWriter::writeBlock(samples, bytes);
}

/// Adds silence, because decoders of WMA omit the first and the last block.
Result<> QMFFMpegWriter::writeSilence() {
    const bool isVersion1 = _metadata[MediaKind::WmaVersion].toInt() == 1;
    const int block = _rate <= 16000 ? 512 : _rate <= 22050 || (_rate <= 32000 && isVersion1) ? 1024 : 2048;
    const int64_t frames = std::llround(block * _quality.rate() / _rate);
    const std::vector<std::byte> silence(size_t(frames * _quality.sample()));
    _added += frames;
    return writeBlock(silence.data(), int64_t(silence.size()));
}

/// A file without any sound couldn't be opened again, so an empty one gets a frame of silence.
Result<> QMFFMpegWriter::endWriteData() {
    const std::vector<std::byte> frame(size_t(_quality.sample()));
    if (framesWritten() == _added)
        if (Result<> written = writeBlock(frame.data(), int64_t(frame.size())); !written)
            return written;
    if (needsSilence())
        if (Result<> written = writeSilence(); !written)
            return written;
    return QMToolWriter::endWriteData();
}

Result<> QMFFMpegWriter::endWrite() {
    constexpr int AacDelay = 1024;
    Extent extent{.first = _kind.tags == MediaKind::Tags::Asf ? 0 : AacDelay,
                  .frames = std::llround(double(framesWritten() - _added) * _rate / _quality.rate())};
    if (!_kind.codecs.empty() && _kind.codecFor(_metadata) == codec::Aac)
        extent.bitRate = _metadata[_kind.rateKey].toInt();
    if (_isAdts)
        if (Result<> wrapped =
                makeFile(_path, [&](const QString &encoded,
                                    const QString &file) { return cafFromAdts(encoded, file, extent); });
            !wrapped)
            return wrapped;
    if (!_metadata.contains(key::MarkerRate))
        _metadata[key::MarkerRate] = _quality.rate();
    QMid3Converter::moveMarkers(_metadata, _rate);
    _metadata[MediaKind::Languages] = _languages;
    platform::setFileType(_path, {_kind.format.types.front(), platform::fourChars("VLPR")});
    return _tags->add(_path, _metadata, extent);
}
