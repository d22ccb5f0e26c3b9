#pragma once

#include "app/formats/QMRingBufferWriter.h"

/// Writes WAV files, which become RF64 files if they get too long for WAV. If the program is killed while it
/// writes, the file opens with the samples recorded so far.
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
    void startSamples(); ///< after the simple tags
    /// The ID of the chunk in the form that holds the tag; 0 if the tag follows the form.
    uint32_t tagInForm() const;
    void putTagBeforeSamples();
    platform::Result<> finishForm(int64_t frames, quint32 form);
    void writeFrames(int64_t frames, bool isLong);
    void writeLongSizes(const char *form, int64_t formEnd, int64_t dataBytes, int64_t frames);

    int64_t _framesChunk = 0; ///< the position of the number of frames; 0 if it isn't written
    int64_t _sizesChunk = 0;  ///< the place reserved for the long sizes of RF64
    int64_t _samplesStart = 0;
};
