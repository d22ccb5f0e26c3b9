#pragma once

#include "framework/formats/QMSoundFormatWriter.h"
#include "framework/model/QMSoundQuality.h"
#include "platform/audio/AudioBuffers.h"

class CFile;

/// Writes documents as described in QMVelmoraFormat. Samples never change. Tracks whose samples fit into the
/// depth key::BitDepth of the metadata are stored with that, which saves space.
class QMVelmoraWriter : public QMSoundFormatWriter {
public:
    QMVelmoraWriter();
    ~QMVelmoraWriter() override;

    platform::Result<> startWriteFile(const QString &path, const QVariantMap &metadata) override;
    platform::Result<> startWriteData(int64_t frames, const QMSoundQuality &quality,
                                      int64_t &blockBytes) override;
    platform::Result<> writeBlock(const void *samples, int64_t bytes) override;
    platform::Result<> endWriteData() override;
    platform::Result<> endWrite() override;

protected:
    // The user can still turn down sound that is too loud.
    bool keepsOvershoots() const override { return true; }
    platform::Result<> writeNewFile(const Tracks &tracks, const QString &path, const QVariantMap &metadata,
                                    QMProcessing &task) override;

private:
    std::shared_ptr<QMAudioSource> framesOf(const QMTrack &track) const;
    bool writesGaps() const;
    QMSoundQuality asShown(QMSoundQuality quality) const;
    platform::Result<> writeTrack(const QMTrack &track, QMProcessing &task);
    platform::Result<> writeTrack(const QMTrack &track, const QMSoundQuality &stored, QMProcessing &task);
    platform::Result<> writeFacts(const QMTrack &track);
    platform::Result<> writeEffects(const QMTrack &track, const QByteArray &kept);
    platform::Result<> writeArchive(uint32_t chunk, const QVariant &value);
    void writeChunk(uint32_t chunk, const QByteArray &content);
    void writeKeptChunks(QVariantMap &metadata);
    void startTrack(const QMSoundQuality &quality, const QMSoundQuality &stored, int64_t offset);
    platform::Result<> result();

    std::unique_ptr<CFile> _file;
    QVariantMap _metadata;
    QMSoundQuality _quality; ///< of the incoming blocks
    QMSoundQuality _stored;
    platform::AudioBlock _converted, _restored; ///< a block as it is stored, and as it will be read
    bool _losesSamples = false; ///< the last block wasn't written, because its samples would change
};
