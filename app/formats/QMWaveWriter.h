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
    platform::Result<> copySamples(const QString &path, bool keepsMarkers, QMProcessing &task) override;

private:
    void writeLengths(int64_t end) override;
    void startForm();
    void writeFormat(bool extensible);
    void startSamples();        ///< behind the simple tags
    uint32_t tagInForm() const; ///< the chunk that has been there for it; 0: it lies behind
    void putTagBeforeSamples();
    platform::Result<> finishForm(int64_t frames, quint32 form);
    void writeFrames(int64_t frames, bool isLong);
    void writeLongSizes(const char *form, int64_t formEnd, int64_t dataBytes, int64_t frames);

    int64_t _framesChunk = 0; ///< where the number of frames is to be written; 0: nowhere
    int64_t _sizesChunk = 0;  ///< room for the long sizes of RF64
    int64_t _samplesStart = 0;
};
