#include "plugins/ffmpeg/Media.h"

#include "framework/formats/CodecTools.h"
#include "framework/services/QMProcessing.h"
#include "platform/base/Errors.h"

#include <QCoreApplication>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>
#include <algorithm>
#include <cerrno>
#include <cmath>

using platform::Result;

namespace {

/// Reads a number, which ffprobe mostly writes as text.
double numberIn(const QJsonObject &object, const char *key) { return object[key].toVariant().toDouble(); }

double fractionIn(const QJsonObject &object, const char *key) {
    const QString text = object[key].toString();
    return text.section('/', 0, 0).toDouble() / std::max(text.section('/', 1, 1).toDouble(), 1.0);
}

QVariantMap tagsFrom(const QJsonObject &object) {
    QVariantMap tags;
    for (auto tag = object.begin(); tag != object.end(); ++tag)
        tags[tag.key().toLower()] = tag.value().toString();
    return tags;
}

Media::Stream streamFrom(const QJsonObject &object) {
    const QJsonObject disposition = object["disposition"].toObject();
    Media::Stream stream{
        .index = object["index"].toInt(),
        .kind = object["codec_type"].toString(),
        .codec = object["codec_name"].toString(),
        .profile = object["profile"].toString(),
        .tag = object["codec_tag_string"].toString(),
        .isEnabled = disposition["default"].toInt() != 0,
        .isCover = disposition["attached_pic"].toInt() != 0,
        .rate = numberIn(object, "sample_rate"),
        .channels = object["channels"].toInt(),
        .bits = std::max(int(numberIn(object, "bits_per_raw_sample")), object["bits_per_sample"].toInt()),
        .bitRate = int(std::clamp(numberIn(object, "bit_rate"), 0.0, 1e9)),
        .seconds = numberIn(object, "duration"),
        .tags = tagsFrom(object["tags"].toObject())};
    if (const QString samples = object["sample_fmt"].toString(); stream.bits == 0 && !samples.isEmpty())
        // The format of the decoded samples.
        stream.bits = samples.startsWith("s16") ? 16 : samples.startsWith("s32") ? 24 : 32;
    if (stream.codec == "mjpeg" && object["nb_frames"].toString() == "1")
        stream.isCover = true; // a still picture for the whole duration of the sound
    const double framesPerUnit = fractionIn(object, "time_base") * stream.rate;
    const auto framesIn = [&](const char *key) {
        return std::llround(std::clamp(numberIn(object, key) * framesPerUnit, -1e15, 1e15));
    };
    stream.first = framesIn("start_pts");
    if (object.contains("duration_ts"))
        stream.frames = framesIn("duration_ts");
    stream.isInFragments = !object.contains("nb_frames");
    return stream;
}

/// Makes the times of a film count from its start, which is later than 0 in a piece of a stream.
void countFrom(double start, Media::Stream &stream) {
    if (stream.isInFragments) // the length is the time of the end
        stream.frames -= stream.first;
    stream.first -= std::llround(start * stream.rate);
}

/// Returns whether sounds are versions of a film in different languages. Many programs enable all of them.
bool hasLanguages(const std::vector<Media::Stream> &sounds) {
    QStringList languages;
    for (const Media::Stream &sound : sounds)
        if (const QString language = sound.tags["language"].toString(); language != "und")
            languages += language;
    languages.removeAll(QString());
    languages.removeDuplicates();
    return languages.size() > 1;
}

platform::Error errorFrom(const QJsonObject &error) {
    if (error["code"].toInt() == -EINVAL) // valid, but not in the list of openingOnly()
        return platform::errorWithText(
            QCoreApplication::translate("Media", "It is of no kind that the editor knows."));
    return platform::errorWithText(
        QCoreApplication::translate("Media", "This file does not seem to contain valid data.") + '\n' +
        error["string"].toString());
}

QString absolute(const QString &path) { return QFileInfo(path).absoluteFilePath(); }

} // namespace

Result<Media> Media::read(const QString &path, QMProcessing &task, const QStringList &demuxer) {
    const auto tool = findCodecTool("ffprobe", "ffmpeg");
    if (!tool)
        return tool.error();
    const QStringList wanted = {"-v",           "quiet",         "-print_format",  "json",
                                "-show_format", "-show_streams", "-show_chapters", "-show_error"};
    const auto text = textFromTool(*tool, wanted + openingOnly(path, demuxer), task);
    if (!text)
        return text.error();
    const QJsonObject said = QJsonDocument::fromJson(text->toUtf8()).object();
    if (!said.contains("format"))
        return errorFrom(said["error"].toObject());
    Media media;
    for (const QJsonValue &stream : said["streams"].toArray())
        media.streams.push_back(streamFrom(stream.toObject()));
    for (const QJsonValue &value : said["chapters"].toArray()) {
        const QJsonObject chapter = value.toObject();
        media.chapters.push_back({numberIn(chapter, "start") * fractionIn(chapter, "time_base"),
                                  chapter["tags"].toObject()["title"].toString()});
    }
    const QJsonObject format = said["format"].toObject();
    media.tags = tagsFrom(format["tags"].toObject());
    media.seconds = numberIn(format, "duration");
    if (media.hasPicture())
        for (Stream &stream : media.streams)
            countFrom(numberIn(format, "start_time"), stream);
    return media;
}

std::vector<Media::Stream> Media::sounds() const {
    std::vector<Stream> all, enabled;
    for (const Stream &stream : streams)
        if (stream.kind == "audio" && stream.channels > 0 && stream.rate > 0) {
            all.push_back(stream);
            if (stream.isEnabled)
                enabled.push_back(stream);
        }
    std::vector<Stream> played = enabled.empty() ? all : enabled;
    if (hasLanguages(played))
        played.resize(1);
    return played;
}

std::vector<Media::Stream> Media::otherSounds() const {
    const std::vector<Stream> heard = sounds();
    std::vector<Stream> others;
    std::ranges::copy_if(streams, std::back_inserter(others), [&](const Stream &stream) {
        return stream.kind == "audio" &&
               std::ranges::find(heard, stream.index, &Stream::index) == heard.end();
    });
    return others;
}

bool Media::hasPicture() const {
    return std::ranges::any_of(
        streams, [](const Stream &stream) { return stream.kind == "video" && !stream.isCover; });
}

QVariantMap Media::facts() const {
    QVariantMap facts;
    for (const char *fact : {"creation_time", "location", "make", "model"})
        if (const QString text = tags[fact].toString(); !text.isEmpty())
            facts[fact] = text;
    return facts;
}

QStringList factArguments(const QVariantMap &facts) {
    QStringList arguments = {"-map_metadata:g", "-1"};
    for (const auto &[fact, text] : facts.asKeyValueRange())
        arguments += {"-metadata", QString("%1=%2").arg(fact, text.toString())};
    return arguments;
}

/// An absolute path can't be mistaken for the name of a protocol.
QStringList openingOnly(const QString &path, const QStringList &demuxer) {
    return demuxer + QStringList{"-protocol_whitelist",
                                 "file",
                                 "-format_whitelist",
                                 "mov,aac,asf,caf,wav,w64,ac3,eac3,amr",
                                 "-i",
                                 absolute(path)};
}

QStringList openingChapters(const QString &path) {
    return {"-protocol_whitelist", "file", "-f", "ffmetadata", "-i", absolute(path)};
}

Result<> runFFMpeg(const QStringList &arguments, QMProcessing &task) {
    const auto program = findCodecTool("ffmpeg");
    if (!program)
        return program.error();
    const auto tool = platform::ChildTool::start(
        *program, QStringList{"-nostdin", "-v", "error", "-xerror", "-y"} + arguments,
        platform::ChildTool::Output::Words, [&] { return task.cancelled(); });
    return tool ? (*tool)->finish() : tool.error();
}
