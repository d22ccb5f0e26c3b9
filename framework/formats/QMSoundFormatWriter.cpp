#include "framework/formats/QMSoundFormatWriter.h"

#include "framework/formats/MetadataMarkers.h"
#include "framework/formats/QMSoundFormatFile.h"
#include "framework/formats/Speakers.h"
#include "framework/formats/TrackSource.h"
#include "framework/model/QMMarkerList.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMSoundReader.h"
#include "framework/model/QMTrack.h"
#include "framework/playback/QMMixerSource.h"
#include "framework/sources/PeakMeter.h"
#include "framework/sources/QMAudioConverter.h"
#include "framework/sources/QMQuantiser.h"
#include "platform/base/Errors.h"
#include "platform/events/Threads.h"

#include <QScopeGuard>
#include <algorithm>
#include <exception>
#include <limits>
#include <utility>

using platform::Error;
using platform::Result;

using Tracks = QMSoundFormatWriter::Tracks;

static constexpr int64_t BlockBytes = 1'843'200;

namespace {

/// Reads blocks of a source. While one is in use, the next one is read in the background.
class BlockReader {
public:
    struct Block {
        platform::AudioBlock samples;
        int64_t frames = 0; ///< less than the capacity only in the last block
        void *data() const { return samples.buffers()[0].data; }
    };

    BlockReader(QMAudioSource &source, int64_t frames) :
        _source(source), _ready{{source.format(), frames}}, _next{{source.format(), frames}} {
        startReading();
    }
    ~BlockReader() { _read.wait(); }

    /// Returns a block without frames at the end. Throws the exceptions of the source.
    const Block &next() {
        _read.wait();
        if (_failure)
            std::rethrow_exception(_failure);
        std::swap(_ready, _next);
        _next.frames = 0;
        if (_ready.frames == _ready.samples.frames())
            startReading();
        return _ready;
    }

private:
    void startReading() {
        _read = platform::Completion();
        platform::async([this, read = _read] { // the destructor waits for this job
            try {
                _next.frames = _source.retrieveAll(_next.samples.buffers(), _next.samples.frames());
            } catch (...) {
                _failure = std::current_exception();
            }
            read.finish();
        });
    }

    QMAudioSource &_source;
    Block _ready, _next;
    platform::Completion _read;
    std::exception_ptr _failure;
};

/// The state of the tracks at one moment, because the user may edit them while the file is written.
struct CopyToWrite {
    CopyToWrite(const Tracks &originals, const QVariantMap &tags) : metadata(tags) {
        platform::inMain([&] {
            for (const auto &track : originals)
                tracks.push_back(track->duplicateTrack());
            if (tags.contains(key::Markers))
                setMarkers(metadata, markersIn(tags));
        });
    }
    Tracks tracks;
    QVariantMap metadata;
};

} // namespace

Result<> QMSoundFormatWriter::replace(const QString &path,
                                      const std::function<Result<>(const QString &)> &write) {
    return replaceSoundFile(path, [&](const QString &file) {
        Result<> written = write(file);
        return written && _mayReplace && !_mayReplace() ? Error::cancelled() : written;
    });
}

Result<> QMSoundFormatWriter::writeTracks(const Tracks &tracks, const QString &path,
                                          const QVariantMap &metadata, QMProcessing &task) {
    const CopyToWrite copy(tracks, metadata);
    return replace(path,
                   [&](const QString &file) { return writeNewFile(copy.tracks, file, copy.metadata, task); });
}

Result<> QMSoundFormatWriter::writeSource(const std::shared_ptr<QMAudioSource> &source, const QString &path,
                                          const QVariantMap &metadata, QMProcessing &task) {
    return replace(path, [&](const QString &file) { return writeNewFile(source, file, metadata, task); });
}

Result<> QMSoundFormatWriter::writeNewFile(const Tracks &tracks, const QString &path,
                                           const QVariantMap &metadata, QMProcessing &task) {
    const auto source = sourceForTracks(tracks, metadata);
    if (!source)
        return source.error();
    return writeNewFile(*source, path, metadata, task);
}

Result<std::shared_ptr<QMAudioSource>> QMSoundFormatWriter::sourceForTracks(const Tracks &tracks,
                                                                            const QVariantMap &) {
    if (tracks.empty())
        return platform::errorWithText(tr("There is nothing to save."));
    QMSoundQuality quality = tracks.back()->sound()->quality();
    if (tracks.size() == 1) {
        const auto &track = tracks.front();
        if (track->effects().empty() && !track->isShaped() && track->offset() == 0)
            return QMSoundReader::readSound(track->sound());
        const auto whole = sourceOfChannels(tracks);
        if (!whole)
            return whole.error();
        _meter = std::make_shared<PeakMeter>(*whole);
        return QMAudioConverter::convertedTo(quality.format(), _meter);
    }
    const SpeakerOrder speakers = speakersForTracks(tracks);
    if (speakers.kept && setSpeakers(speakers.mask, int(speakers.order.size())))
        return sourceOfChannels(tracks, speakers.order);
    _meter = std::make_shared<PeakMeter>(QMMixerSource::mixTracks(tracks));
    quality.setChannels(int(_meter->format().channels));
    return QMAudioConverter::convertedTo(quality.format(), _meter);
}

Result<> QMSoundFormatWriter::writeNewFile(const std::shared_ptr<QMAudioSource> &original,
                                           const QString &path, const QVariantMap &metadata,
                                           QMProcessing &task) {
    if (Result<> started = startWriteFile(path, metadata); !started)
        return started;

    const QMSoundQuality quality(original->format());
    std::shared_ptr<QMAudioSource> source = QMAudioConverter::convertedTo(quality.format(), original);
    int64_t blockBytes = BlockBytes;
    if (Result<> started = startWriteData(source->approximateFrames(), quality, blockBytes); !started)
        return started;
    const bool isFloat = quality.bytes() == 4;
    if (isFloat && keepsOvershoots())
        _meter = nullptr;
    else if (isFloat && !_meter)
        source = _meter = std::make_shared<PeakMeter>(source);
    if (isFloat && _ditheringLevel >= 4 && _ditheringLevel < 24)
        source = QMQuantiser::quantised(source, _ditheringLevel, true);
    if (Result<> written = writeBlocks(*source, blockBytes, task); !written)
        return written;
    if (Result<> ended = endWriteData(); !ended)
        return ended;
    return endWrite();
}

float QMSoundFormatWriter::peak() const { return _meter ? _meter->peak() : 0; }

void QMSoundFormatWriter::limit(float *samples, int64_t count) const {
    const float most = keepsOvershoots() ? std::numeric_limits<float>::max() : 1;
    for (int64_t i = 0; i < count; i++) {
        const float sample = samples[i] - samples[i] == 0 ? samples[i] : 0;
        samples[i] = sample > most ? most : sample < -most ? -most : sample;
    }
}

Result<> QMSoundFormatWriter::writeBlocks(QMAudioSource &source, int64_t blockBytes, QMProcessing &task) {
    source.start();
    const auto stopAtEnd = qScopeGuard([&] { source.stop(); });

    const platform::StreamDescription format = source.format();
    const double total = std::max(double(source.approximateFrames()), 1.0);
    int64_t written = 0;
    BlockReader blocks(source, std::max<int64_t>(blockBytes / format.bytesPerFrame, 1));
    for (;;) {
        const BlockReader::Block &block = blocks.next();
        if (block.frames == 0)
            break;
        if (format.isFloat())
            limit(static_cast<float *>(block.data()), block.frames * format.channels);
        if (Result<> result = writeBlock(block.data(), block.frames * format.bytesPerFrame); !result)
            return result;
        written += block.frames;
        if (task.progressTask(std::min(double(written) / total, 1.0)))
            return Error::cancelled();
    }
    if (const std::optional<Error> error = source.error())
        return *error;
    return {};
}
