#include "app/formats/QMVelmoraReader.h"

#include "app/formats/FileFragment.h"
#include "app/formats/QMVelmoraFormat.h"
#include "app/formats/StoredSamples.h"
#include "framework/formats/ArchivedImage.h"
#include "framework/formats/KeptChunks.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/model/QMMarkerList.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/model/QMVolumeList.h"
#include "framework/services/QMTaskSplitter.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "platform/base/Errors.h"
#include "platform/base/FourChars.h"
#include "platform/base/Log.h"

#include <algorithm>
#include <numeric>
#include <span>

using platform::fourChars;
using platform::Result;
using platform::StreamDescription;

static constexpr int64_t MostArchiveBytes = 1 << 28;

/// Returns the greatest length that is accepted, because damaged files may claim anything: a year.
static int64_t mostFrames(const QMSoundQuality &quality) { return int64_t(quality.rate() * 366 * 24 * 3600); }

template <class T> static T readNumber(CStream &file, quint32 chunk, T absent) {
    if (!file.OpenFirstChunk(chunk))
        return absent;
    T number;
    file >> number;
    file.CloseChunk();
    return number;
}

/// Returns the contents of a chunk, or an empty array if there is none.
static QByteArray readBytes(CStream &file, quint32 chunk) {
    int64_t size = 0;
    if (!file.OpenFirstChunk(chunk, &size))
        return {};
    const QByteArray content = file.ReadBytes(std::min<int64_t>(size, MostArchiveBytes));
    file.CloseChunk();
    return content;
}

/// Returns the object in a chunk, or an invalid value if there is none or it can't be read.
static QVariant readArchive(CStream &file, quint32 chunk, const platform::ArchiveDecoders &decoders) {
    const QByteArray archive = readBytes(file, chunk);
    if (archive.isEmpty())
        return {};
    const Result<QVariant> value =
        platform::readArchive(archive, decoders, platform::UnknownObjects::AreKept);
    if (!value) {
        qCInfo(platform::logger) << "The metadata chunk could not be read." << value.error().text;
        return {};
    }
    return *value;
}

/// Returns the format of a track's samples. It is empty if the file is damaged.
static StreamDescription readFormat(CStream &file) {
    if (!file.OpenFirstChunk(fourChars("form")))
        return {};
    float rate;
    qint16 channels, bytes;
    file >> rate >> channels >> bytes;
    file.CloseChunk();
    if (!isPossibleSound(rate, channels) || bytes < 1 || bytes > 4)
        return {};
    StreamDescription format = StreamDescription::interleaved(rate, channels, 8 * bytes);
    if (readNumber<qint32>(file, fourChars("endn"), 1) != 1)
        format.flags |= StreamDescription::BigEndian;
    return format;
}

/// Keeps chunks of the list that only other editions know, so that the writer can write them again.
static void keepOthers(CStream &file, QByteArrayView known, QVariantMap &metadata) {
    KeptChunks others;
    int64_t size = 0;
    file.RewindChunkList();
    while (const quint32 id = file.OpenChunk(&size)) {
        const std::array<char, 4> letters = platform::lettersOf(id);
        if (!known.contains(QByteArrayView(letters)) && size <= MostArchiveBytes)
            others.push_back({id, file.ReadBytes(size)});
        file.CloseChunk();
    }
    keepChunks(others, metadata, QMVelmoraFormat::KeptChunks);
}

/// Joins the pieces. Halves are joined first, so that each piece is moved only a few times, however many
/// there are.
static QMSoundData joined(std::span<const QMSoundData> pieces) {
    if (pieces.size() == 1)
        return pieces.front();
    const size_t half = pieces.size() / 2;
    return joined(pieces.first(half)).joined(joined(pieces.subspan(half)));
}

/// Returns the valid gaps of a list. If their frames were left out of the file, puts them back as silence.
static QVariantList restoreGaps(const QVariantList &list, bool leftOut, QMSoundData &data) {
    const int64_t most = leftOut ? mostFrames(data.quality()) : data.length();
    QVariantList gaps;
    std::vector<QMSoundData> pieces;
    int64_t end = 0, used = 0; // of the previous gap, and the number of frames in the file before it
    for (const QVariant &gap : list) {
        const QVariantMap entry = gap.toMap();
        const int64_t position = entry.value("pos", -1).toLongLong(), length = entry["length"].toLongLong();
        if (position < end || position - end > data.length() - used || length < 0 || length > most - position)
            continue;
        const int64_t clipEnd = used + position - end;
        if (leftOut) {
            pieces.push_back(data.part(used, clipEnd));
            pieces.push_back(QMSoundData::silence(data.quality(), length));
        }
        gaps.push_back(gap);
        end = position + length;
        used = leftOut ? clipEnd : end;
    }
    if (leftOut) {
        pieces.push_back(data.part(used, data.length()));
        data = joined(pieces);
    }
    return gaps;
}

static void readEnvelopes(CStream &file, QMTrack &track) {
    QVariant stored = readArchive(file, fourChars("envs"), QMVolumeList::decoders());
    if (!stored.isValid())
        stored = QVariantList{readArchive(file, fourChars("vols"), QMVolumeList::decoders())};
    std::vector<std::shared_ptr<QMVolumeList>> envelopes;
    for (const QVariant &value : stored.toList())
        if (const auto envelope = platform::archivedObject<QMVolumeList>(value))
            envelopes.push_back(envelope);
    track.setEnvelopes(envelopes);

    QMTrackContent content = track.content();
    content.settleEnvelopes();
    for (size_t i = 0; i < content.envelopes.size(); i++)
        track.envelopes()[i]->replaceVolumesWith(content.envelopes[i].points);
}

/// Reads the frames that are in the file, as floats.
static Result<QMSoundData> readFrames(const std::shared_ptr<SourceFile> &source, QMProcessing &task) {
    CFile &file = *source;
    const StreamDescription format = readFormat(file);
    int64_t size = 0;
    if (format.isEmpty() || !file.OpenFirstChunk(fourChars("data"), &size))
        return platform::errorWithText(QMVelmoraReader::tr("The document is damaged."));
    std::vector<int> channels(format.channels);
    std::iota(channels.begin(), channels.end(), 0);
    const StoredSamples samples{format, file.GetMarker(), size / format.bytesPerFrame};
    const auto sounds = readSamples(source, samples, {channels}, task);
    file.CloseChunk();
    if (!sounds)
        return sounds.error();
    return sounds->front();
}

/// Reads a track from the open chunk list.
static Result<std::shared_ptr<QMTrack>> readTrack(const std::shared_ptr<SourceFile> &source,
                                                  QMProcessing &task) {
    CFile &file = *source;
    Result<QMSoundData> data = readFrames(source, task);
    if (!data)
        return data.error();
    const bool leftOut = readNumber<qint16>(file, fourChars("gapc"), 0) != 0;
    const int64_t offset = readNumber<int64_t>(file, fourChars("offs"), 0);
    QVariantMap metadata = readArchive(file, fourChars("mdat"), imageDecoders()).toMap();
    if (metadata.contains("QMGapsList"))
        metadata["QMGapsList"] = restoreGaps(metadata["QMGapsList"].toList(), leftOut, *data);
    const QByteArray effects = readBytes(file, fourChars("effs"));
    if (!effects.isEmpty())
        metadata[QMVelmoraFormat::KeptEffects] = effects;
    keepOthers(file, "form offs endn effs vols envs mdat gapc data", metadata);

    const auto track = QMTrack::trackForSound(QMSound::soundWithData(*data));
    QVariantMap objects = track->metadata()->objects(); // the defaults of a new track
    objects.insert(metadata);
    track->metadata()->replaceEntriesFromDictionary(objects);
    track->setEffects(QMVelmoraFormat::effectsFromArchive(effects));
    const int64_t most = mostFrames(data->quality());
    track->setOffset(offset < -most || offset > most ? 0 : offset);
    track->sound()->setSafeSelection({});
    readEnvelopes(file, *track);
    return track;
}

static QVariantMap readMetadata(CStream &file) {
    platform::ArchiveDecoders decoders = imageDecoders();
    decoders.insert(QMMarkerList::decoders());
    QVariantMap metadata = readArchive(file, fourChars("mdat"), decoders).toMap();
    metadata.remove(key::Film); // only valid in a film, which contains the picture
    keepOthers(file, "trck mdat", metadata);
    return metadata;
}

Result<QMVelmoraReader::Tracks> QMVelmoraReader::readSoundFromFile(const QString &path, QVariantMap &metadata,
                                                                   QMProcessing &task) {
    const auto source = std::make_shared<SourceFile>(path);
    CFile &file = *source;
    if (!file.IsValid())
        return platform::errorWithCode(file.LastError());
    file.SetChunkType(CStream::WideSizes);
    quint32 identifier;
    file >> identifier;
    if (identifier != fourChars("velm"))
        return platform::errorWithText(tr("This is not a Velmora document."));
    file.SetMarker(12); // skips the size, which may be wrong, since the file's actual contents count
    file.OpenChunkList();

    metadata = readMetadata(file);
    metadata[key::Codec] = QMSoundFormat::stringForFormat(StreamDescription::LinearPcm);
    std::vector<double> sizes;
    int64_t size = 0;
    for (file.RewindChunkList(); file.OpenNextChunk(fourChars("trck"), &size); file.CloseChunk())
        sizes.push_back(double(size + 1));

    Tracks tracks;
    QMTaskSplitter splitter(task, sizes);
    for (file.RewindChunkList(); file.OpenNextChunk(fourChars("trck"), &size); file.CloseChunk()) {
        file.OpenChunkList(size);
        const auto track = readTrack(source, splitter);
        if (!track)
            return track.error();
        file.CloseChunkList();
        tracks.push_back(*track);
        // With fewer bits, the floats don't have their full precision.
        if (metadata.value(key::BitDepth, 32).toInt() == 32)
            metadata[key::Codec] = QMSoundFormat::stringForFormat(fourChars("fl32"));
        splitter.startNextTask();
    }
    if (const int code = file.LastError(); code > 0)
        return platform::errorWithCode(code);
    if (tracks.empty() && !file.OpenFirstChunk(fourChars("mdat")))
        return platform::errorWithText(tr("The document is damaged."));
    return tracks;
}
