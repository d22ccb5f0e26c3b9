#pragma once

#include "app/formats/QMRingBufferWriter.h"

/// Writes WAV files, which become RF64 files where they get longer than WAV can be. One that is not finished,
/// because the program was killed, opens with what was recorded.
class QMWaveWriter : public QMRingBufferWriter {
    Q_DECLARE_TR_FUNCTIONS(QMWaveWriter)
public:
    platform::Result<> startWriteFile(const QString &path, const QVariantMap &metadata) override;
    platform::Result<> startWriteData(int64_t frames, const QMSoundQuality &quality,
                                      int64_t &blockBytes) override;
    platform::Result<> endWriteData() override;
    platform::Result<> copySamples(const QString &path, QMProcessing &task) override;

private:
    void startForm();
    void writeFormat(bool extensible);
    void startSamples(); ///< behind tags and markers
    platform::Result<> finishForm(qint64 frames, bool hasLongSizes);
    void makeRf64(qint64 formEnd, qint64 dataBytes, qint64 frames);

    qint64 _framesChunk = 0; ///< where the number of frames is to be written; 0: nowhere
    qint64 _sizesChunk = 0;  ///< room for the long sizes of RF64
    qint64 _samplesStart = 0;
};
