#pragma once

#include "app/formats/AdpcmEncoder.h"
#include "app/formats/SampleEncoder.h"
#include "framework/base/CFile.h"
#include "framework/formats/QMSoundFormatWriter.h"
#include "framework/model/QMMarkerList.h"
#include "platform/audio/AudioBuffers.h"
#include "platform/events/Threads.h"

#include <memory>

class PeakMeter;
class PlainFormat;
class QMAudioSource;
class QMSoundData;

/// The base of writers for files with plain samples. Each track keeps its own channels.
///
/// Blocks are converted and written in the background while the caller prepares the next one, so that a
/// recording doesn't have to wait. If the whole sound is available, several parts are written at once.
class QMRingBufferWriter : public QMSoundFormatWriter {
    Q_DECLARE_TR_FUNCTIONS(QMRingBufferWriter)
public:
    QMRingBufferWriter();
    ~QMRingBufferWriter() override;

    bool setSpeakers(uint32_t mask, int) override;
    platform::Result<> writeBlock(const void *samples, int64_t bytes) override;
    platform::Result<> flush() override;
    platform::Result<> endWrite() override;

    /// Copies the content of another file of the same format, instead of writing blocks. Leaves out its tags
    /// and, unless `keepsMarkers` is true, its markers.
    virtual platform::Result<> copySamples(const QString &path, bool keepsMarkers, QMProcessing &task) = 0;

protected:
    platform::Result<std::shared_ptr<QMAudioSource>> sourceForTracks(const Tracks &tracks,
                                                                     const QVariantMap &metadata) override;
    platform::Result<> writeBlocks(QMAudioSource &source, int64_t blockBytes, QMProcessing &task) override;
    bool keepsOvershoots() const override { return _fileFormat.isFloat(); }

    platform::Result<> openFile(const QString &path, const PlainFormat &format, const QVariantMap &metadata);
    /// Prepares for blocks of this quality, which are converted according to the settings in the metadata.
    /// `frames` is the approximate total, or 0 if it is unknown.
    platform::Result<> startConversion(int64_t frames, const QMSoundQuality &quality, bool bigEndian);
    /// Call this at the place where the samples begin. It fails early if so many of them won't fit on the
    /// disk.
    void expectFrames(int64_t frames);
    platform::Result<> waitForBlock(); ///< until it returns, only the background thread may use the file
    /// Writes all lengths into the file, whose samples end at this position, as does the file itself. May
    /// move the marker.
    virtual void writeLengths(int64_t end) = 0;
    /// Converts and writes the remaining samples. After this, all samples are in the file.
    platform::Result<> finishConversion();
    /// Makes the ID3 tag, which is written later. startConversion() does so for new sounds. If the file's
    /// markers are stored elsewhere as well, the tag gets chapters only if it already had some.
    void makeTag(bool isForNewSound, double seconds, bool othersTellChapters = false);
    /// Writes the tag as a chunk of the file, unless it is empty.
    void writeTag(uint32_t chunk = platform::fourChars("ID3 "));
    platform::Result<> copyChunk(uint32_t id, CFile &from, int64_t start, int64_t size);
    /// Returns the first error of the file since the last call.
    platform::Result<> fileResult();

    CFile &file() { return *_file; }
    /// Returns the markers with their positions in the file, which are limited to 32 bits.
    QMMarkerList::Markers markers() const;
    const QVariantMap &metadata() const { return _metadata; }
    bool savesTags() const { return _settings["saveMetadata"].toBool(); }
    const QByteArray &tag() const { return _tag; }
    uint32_t speakers() const { return _speakers; }
    /// Returns the format of the samples in the file.
    const platform::StreamDescription &fileFormat() const { return _fileFormat; }
    double resampleFactor() const { return _resampleFactor; }

private:
    platform::Result<> convert();
    void writeBytes(std::span<const std::byte> bytes);
    platform::Result<> writeSamples(std::byte *samples, int64_t frames);
    platform::Result<> writeSound(const QMSoundData &data, PeakMeter *meter, QMProcessing &task);

    std::unique_ptr<CFile> _file;
    QVariantMap _metadata, _settings;
    QByteArray _tag;        ///< an ID3 tag
    uint32_t _speakers = 0; ///< the mask of the channels' speakers; 0 if unknown
    platform::StreamDescription _fileFormat;
    double _resampleFactor = 1;
    bool _dithers = false; ///< if samples have more bits than the file

    class BlockSource;
    std::shared_ptr<BlockSource> _blocks;
    /// The blocks at the file's rate; null if the rate is the same.
    std::shared_ptr<QMAudioSource> _resampled;
    platform::AudioBlock _samples; ///< the output of _resampled
    std::optional<SampleEncoder> _encoder;
    std::optional<AdpcmEncoder> _packets; ///< encodes samples to packets, for codecs without separate frames

    platform::Completion _written; ///< finished when the current block has been written
    platform::Result<> _result;    ///< of all blocks written so far
};
