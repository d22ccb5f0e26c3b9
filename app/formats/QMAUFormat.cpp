#include "app/formats/QMAUFormat.h"

#include "app/formats/AuHeader.h"
#include "app/formats/PlainReader.h"
#include "app/formats/QMRingBufferWriter.h"
#include "app/formats/SampleDecoder.h"
#include "framework/formats/QMSoundFormatFile.h"
#include "framework/formats/Speakers.h"
#include "framework/services/QMProcessing.h"
#include "platform/base/Errors.h"

#include <cerrno>

using platform::fourChars;
using platform::Result;

namespace {

class Reader : public PlainReader {
    Q_DECLARE_TR_FUNCTIONS(QMAUFormat)
protected:
    Result<Contents> readHead(CFile &file, QVariantMap &metadata) override {
        const AuHeader header = AuHeader::read(file);
        if (header.format.isEmpty() || !SampleDecoder::create(header.format))
            return platform::errorWithText(tr("This kind of AU file cannot be read."));
        const int64_t there = std::max<int64_t>(file.GetStreamLength() - header.position, 0);
        if (header.bytes > there)
            notePartsMissing();
        constexpr int64_t Turn = int64_t(1) << 32; // the size at which the header's 32 bits overflow
        const bool isToTheEnd = header.bytes < 0 || (there - header.bytes) % Turn == 0;
        const int64_t bytes = isToTheEnd ? there : std::min(header.bytes, there);
        describeSamples(header.format, int(header.format.bitsPerChannel), metadata);
        readAuText(header.text, metadata);
        return Contents{{header.format, header.position, bytes / header.format.bytesPerPacket},
                        tracksInPairs(int(header.format.channels))};
    }
};

class Writer : public QMRingBufferWriter {
public:
    Result<> startWriteFile(const QString &path, const QVariantMap &metadata) override {
        return openFile(path, QMAUFormat(), metadata);
    }
    Result<> startWriteData(int64_t frames, const QMSoundQuality &quality, int64_t &) override {
        if (Result<> started = startConversion(frames, quality, true); !started)
            return started;
        writeHeader(fileFormat(), -1);
        expectFrames(frames);
        return fileResult();
    }
    /// Completes the header, because the number of samples is known only now.
    Result<> endWriteData() override {
        if (Result<> finished = finishConversion(); !finished)
            return finished;
        writeLengths(file().GetMarker());
        return fileResult();
    }
    Result<> copySamples(const QString &path, bool, QMProcessing &task) override {
        CFile from(CFileRec(path), CFile::ReadOnly);
        const AuHeader old = AuHeader::read(from);
        if (old.format.isEmpty())
            return platform::errorWithCode(EINVAL);
        writeHeader(old.format, old.bytes);
        from.SetMarker(old.position);
        return copyBytes(from, from.GetStreamLength() - old.position, file(),
                         [&](double done) { return task.progressTask(done); });
    }

protected:
    void writeLengths(int64_t end) override {
        file().SetMarker(0);
        writeHeader(fileFormat(), end - _start);
    }

private:
    void writeHeader(const platform::StreamDescription &format, int64_t bytes) {
        AuHeader{format, 0, bytes, savesTags() ? auText(metadata()) : QByteArray()}.write(file());
        _start = file().GetMarker();
    }

    int64_t _start = 0; ///< the position of the first sample
};

} // namespace

std::vector<uint32_t> QMAUFormat::fileTypes() const {
    return {fourChars("AU  "), fourChars("ULAW"), fourChars("ULW ")};
}

QStringList QMAUFormat::unfaithfulReasons(const Tracks &tracks, const QVariantMap &metadata) const {
    return PlainFormat::unfaithfulReasons(tracks, metadata) + markersLost(metadata) + artworkLost(metadata);
}

std::unique_ptr<QMSoundFormatReader> QMAUFormat::reader() const { return std::make_unique<Reader>(); }

std::unique_ptr<QMSoundFormatWriter> QMAUFormat::writer() const { return std::make_unique<Writer>(); }
