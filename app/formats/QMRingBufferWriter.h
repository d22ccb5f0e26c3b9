#pragma once

#include "framework/base/CFile.h"
#include "framework/formats/QMSoundFormatWriter.h"
#include "platform/audio/AudioBuffers.h"
#include "platform/events/Threads.h"

#include <memory>

class QMAudioSource;

/// The base of writers whose files hold plain samples. Each block is converted and written in the background
/// while the caller gets the next one ready, so that a recording is not held up.
class QMRingBufferWriter : public QMSoundFormatWriter {
    Q_DECLARE_TR_FUNCTIONS(QMRingBufferWriter)
public:
    QMRingBufferWriter();
    ~QMRingBufferWriter() override;

    platform::Result<> writeBlock(const void *samples, int64_t bytes) override;

protected:
    /// Creates the file, which old programs of the Mac know by that type.
    platform::Result<> openFile(const QString &path, uint32_t type);
    /// Makes ready for blocks of that quality, which become what the settings say: "formatID" (a code of
    /// SampleDecoder, or none), "bitdepth", "dither", "resample" and "resampleRate".
    platform::Result<> startConversion(const QMSoundQuality &quality, const QVariantMap &settings,
                                       bool bigEndian);
    /// Writes what the conversion still holds. All samples are in the file then.
    platform::Result<> finishConversion();
    platform::Result<> closeFile();
    /// What went wrong with the file since the last call.
    platform::Result<> fileResult();

    CFile &file() { return *_file; }
    /// Of the samples in the file.
    const platform::StreamDescription &fileFormat() const { return _fileFormat; }
    double resampleFactor() const { return _resampleFactor; }

private:
    std::shared_ptr<QMAudioSource> conversion(const platform::StreamDescription &samples, bool dither) const;
    platform::Result<> convert();
    platform::Result<> writeSamples(int64_t frames);
    platform::Result<> waitForBlock();

    std::unique_ptr<CFile> _file;
    platform::StreamDescription _fileFormat;
    double _resampleFactor = 1;

    class BlockSource;
    std::shared_ptr<BlockSource> _blocks;
    std::shared_ptr<QMAudioSource> _converted;
    platform::AudioBlock _samples; ///< as they come out of it

    platform::Completion _written; ///< the block that is under way
    platform::Result<> _result;    ///< of the blocks until then
};
