/*
 * Describes sound files that hold bare samples, using texts from the file's resource fork for
 * sample size, rate and channel count. readHead() checks these values, turns them into a stream
 * description and adds the markers to the metadata. It reads no samples itself, but returns where
 * they lie and how the channels form tracks.
 */
#include "app/formats/QMSoundDesignerFormat.h"

#include "app/formats/AIFFTags.h"
#include "app/formats/PlainReader.h"
#include "app/formats/ResourceFork.h"
#include "framework/base/CFile.h"
#include "framework/base/CIOHandle.h"
#include "framework/formats/MetadataMarkers.h"
#include "platform/base/Errors.h"

using platform::fourChars;
using platform::Result;
using platform::StreamDescription;

namespace {

class SoundDesignerReader : public PlainReader {
    Q_DECLARE_TR_FUNCTIONS(QMSoundDesignerFormat)
protected:
    Result<Contents> readHead(CFile &file, QVariantMap &metadata) override {
        const ResourceFork fork = ResourceFork::of(file.GetFileRec().GetFullName());
        if (fork.isEmpty())
            return platform::errorWithText(
                tr("This SoundDesigner II file has lost what says which samples it holds: its resource fork. "
                   "“Import Raw Data” can open it. Most have big-endian samples of 16 or 24 bits."));
        // The IDs count on from 1000, so the rate is string 1001 and the channel count 1002.
        enum Text : int16_t { SampleSize = 1000, SampleRate, Channels };
        const int bytes = fork.string(SampleSize).trimmed().toInt();
        const double rate = fork.string(SampleRate).trimmed().toDouble();
        const int channels = fork.string(Channels).trimmed().toInt();
        // Text that isn't a number converts to 0 and fails here. The test of the rate is negated
        // so that NaN fails too.
        if (bytes < 1 || bytes > 4 || !(rate >= 1000 && rate <= 1'000'000) || channels < 1 || channels > 4)
            return platform::errorWithText(
                tr("This file does not seem to be a valid SoundDesigner II audio file."));
        StreamDescription samples = StreamDescription::interleaved(rate, channels, 8 * bytes);
        if (bytes == 2 || bytes == 3)
            samples.flags |= StreamDescription::BigEndian;
        describeSamples(samples, 8 * bytes, metadata);
        readMarkers(fork, metadata);
        // The division drops an incomplete frame at the end: with 4 bytes a packet, 10 bytes give
        // 2 frames.
        return Contents{{samples, 0, file.GetStreamLength() / samples.bytesPerPacket},
                        tracksInPairs(channels)};
    }

private:
    static void readMarkers(const ResourceFork &fork, QVariantMap &metadata) {
        // Without this resource, the markers are read from an empty array.
        CIOHandle own(fork.resource(fourChars("VLII"), 128).value_or(QByteArray()));
        const QMMarkerList::Markers markers = readMarkerChunks(own, CStream::CountedString);
        setMarkers(metadata, markers);
    }
};

} // namespace

std::vector<uint32_t> QMSoundDesignerFormat::fileTypes() const {
    return {fourChars("Sd2f"), fourChars("SD2 "), fourChars("Sd2 "), fourChars("SDII")};
}

std::unique_ptr<QMSoundFormatReader> QMSoundDesignerFormat::reader() const {
    return std::make_unique<SoundDesignerReader>();
}
