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

/// The base of writers whose files hold plain samples. Each track keeps its own channels.
///
/// Each block is converted and written in the background while the caller gets the next one ready, so that a
/// recording is not held up. Of a sound that is there as a whole, many stretches are written at once.
class QMRingBufferWriter : public QMSoundFormatWriter {
    Q_DECLARE_TR_FUNCTIONS(QMRingBufferWriter)
public:
    QMRingBufferWriter();
    ~QMRingBufferWriter() override;

    bool setSpeakers(uint32_t mask, int) override;
    platform::Result<> writeBlock(const void *samples, int64_t bytes) override;
    platform::Result<> flush() override;
    platform::Result<> endWrite() override;

    /// In place of blocks: all that another file of the same format holds, except its tags, and its markers
    /// unless they are to be kept.
    virtual platform::Result<> copySamples(const QString &path, bool keepsMarkers, QMProcessing &task) = 0;

protected:
    platform::Result<std::shared_ptr<QMAudioSource>> sourceForTracks(const Tracks &tracks,
                                                                     const QVariantMap &metadata) override;
    platform::Result<> writeBlocks(QMAudioSource &source, int64_t blockBytes, QMProcessing &task) override;
    bool keepsOvershoots() const override { return _fileFormat.isFloat(); }

    platform::Result<> openFile(const QString &path, const PlainFormat &format, const QVariantMap &metadata);
    /// Makes ready for blocks of that quality, which become what the settings in the metadata say.
    /// There will be about so many frames; 0: nobody knows.
    platform::Result<> startConversion(int64_t frames, const QMSoundQuality &quality, bool bigEndian);
    /// For the place where their samples begin: fails now if so many of them won't fit on the disk.
    void expectFrames(int64_t frames);
    platform::Result<> waitForBlock(); ///< which the file belongs to until then
    /// Has the file say that its samples end there, and it with them. May move the marker.
    virtual void writeLengths(int64_t end) = 0;
    /// Writes what the conversion still holds. All samples are in the file then.
    platform::Result<> finishConversion();
    /// To be written with the samples, which startConversion does for new ones. It gets no chapters where it
    /// had none and others still tell them.
    void makeTag(bool isForNewSound, double seconds, bool othersTellChapters = false);
    /// As a chunk of the file, where there is anything to say.
    void writeTag(uint32_t chunk = platform::fourChars("ID3 "));
    platform::Result<> copyChunk(uint32_t id, CFile &from, int64_t start, int64_t size);
    /// What went wrong with the file since the last call.
    platform::Result<> fileResult();

    CFile &file() { return *_file; }
    /// At their positions in the file, which have 32 bits there.
    QMMarkerList::Markers markers() const;
    const QVariantMap &metadata() const { return _metadata; }
    bool savesTags() const { return _settings["saveMetadata"].toBool(); }
    const QByteArray &tag() const { return _tag; }
    uint32_t speakers() const { return _speakers; }
    /// Of the samples in the file.
    const platform::StreamDescription &fileFormat() const { return _fileFormat; }
    double resampleFactor() const { return _resampleFactor; }

private:
    platform::Result<> convert();
    void writeBytes(std::span<const std::byte> bytes);
    platform::Result<> writeSamples(std::byte *samples, int64_t frames);
    platform::Result<> writeSound(const QMSoundData &data, PeakMeter *meter, QMProcessing &task);

    std::unique_ptr<CFile> _file;
    QVariantMap _metadata, _settings;
    QByteArray _tag;        ///< ID3
    uint32_t _speakers = 0; ///< the mask of the channels; 0: not known
    platform::StreamDescription _fileFormat;
    double _resampleFactor = 1;
    bool _dithers = false; ///< where samples have more bits than the file

    class BlockSource;
    std::shared_ptr<BlockSource> _blocks;
    std::shared_ptr<QMAudioSource> _resampled; ///< what comes of the blocks; null: the rate stays
    platform::AudioBlock _samples;             ///< as they come out of it
    std::optional<SampleEncoder> _encoder;
    std::optional<AdpcmEncoder>
        _packets; ///< what becomes of the samples where frames have no bytes of their own

    platform::Completion _written; ///< the block that is under way
    platform::Result<> _result;    ///< of the blocks until then
};
