/*
 * Turns the samples of a file into sounds. `readTracks` calls `readSamples`, which either refers
 * to the file through fragments or lets Work decode it at once. The threads of Work take block
 * numbers from a shared counter, read and decode their blocks, and put the results into slots
 * reserved for each track and block, so the order in which they finish doesn't matter.
 * `describeSamples` is independent of this and fills in the metadata.
 */
#include "app/formats/StoredSamples.h"

#include "app/formats/FileFragment.h"
#include "app/formats/SampleDecoder.h"
#include "framework/formats/FileParts.h"
#include "framework/formats/MetadataKeys.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/model/PackedFragment.h"
#include "framework/services/QMProcessing.h"
#include "platform/audio/AudioBuffers.h"
#include "platform/base/Errors.h"
#include "platform/events/Threads.h"

#include <QThread>
#include <algorithm>
#include <atomic>

using platform::Error;
using platform::Result;
using platform::StreamDescription;

namespace {

constexpr int64_t BlockBytes = 4 << 20; ///< the size of a block as floats

// Stereo PCM needs 4 * 2 * 1 = 8 bytes per packet as floats, so a block has 4,194,304 / 8 =
// 524,288 packets. The result is at least 1, even for an empty sound, because Work divides by it.
// Channels and frames per packet must not be 0.
int64_t packetsAtOnce(const StoredSamples &samples) {
    const int64_t packetBytes = 4 * int64_t(samples.format.channels) * samples.format.framesPerPacket;
    return std::max<int64_t>(std::min(BlockBytes / packetBytes, samples.packets), 1);
}

/// Distributes blocks of a file to threads, and collects the decoded samples.
class Work {
public:
    // The arguments are kept as references and must outlive this object. The number of blocks is
    // rounded up: 1,200,000 packets in blocks of 524,288 make 3, the last with 151,424. Members
    // are initialised in the order of their declaration, so `_blockPackets`, `_blocks` and
    // `_fragments` must stay in that order.
    Work(CFile &file, const StoredSamples &samples, const std::vector<std::vector<int>> &channels,
         QMProcessing &task) :
        _file(file),
        _samples(samples),
        _channels(channels),
        _task(task),
        _sampleBytes(size_t(bytesToStore(samples.format))),
        _blockPackets(packetsAtOnce(samples)),
        _blocks((samples.packets + _blockPackets - 1) / _blockPackets),
        _fragments(channels.size(), Fragments(size_t(_blocks))) {}

    Result<std::vector<QMSoundData>> run() {
        // If packets depend on the previous ones, a single thread takes all blocks in ascending
        // order with one decoder, which keeps its state from block to block.
        const int most = SampleDecoder::canStartAnywhere(_samples.format) ? QThread::idealThreadCount() : 1;
        const int threads = int(std::min<int64_t>(most, _blocks));
        platform::parallel(threads, [this](int) { readBlocks(); });
        // After a cancellation or a failure, some slots may still be null, so both checks must
        // come before the sounds are created.
        if (_task.cancelled())
            return Error::cancelled();
        if (_failed)
            return platform::errorWithCode(_file.LastError());
        std::vector<QMSoundData> sounds;
        for (size_t track = 0; track < _channels.size(); track++)
            sounds.emplace_back(qualityOf(track), _fragments[track]);
        return sounds;
    }

private:
    using Fragments = std::vector<std::shared_ptr<const QMDataFragment>>;

    // Sounds are described with 4 bytes per sample, even if `store` keeps their fragments in
    // fewer.
    QMSoundQuality qualityOf(size_t track) const {
        return QMSoundQuality(_samples.format.rate, 4, int(_channels[track].size()));
    }

    void readBlocks() {
        std::optional<SampleDecoder> decoder = SampleDecoder::create(_samples.format);
        std::vector<std::byte> packets, frames, some; // buffers that are used only if necessary
        // The atomic increment gives each block to exactly one thread. After a failed read, the
        // other threads finish their current block and then stop.
        for (int64_t block = _next++; block < _blocks && !_failed; block = _next++) {
            const int64_t first = block * _blockPackets;
            const int64_t count = std::min(_blockPackets, _samples.packets - first);
            const auto readFrames = [&](std::byte *to) { read(first, count, *decoder, packets, to); };
            // A single track with all channels is decoded straight into the memory of its
            // fragment. Otherwise the block is decoded once, and each track picks its channels
            // from the result.
            if (_channels.size() == 1 && isWhole(0)) {
                store(0, block, count, readFrames);
            } else {
                frames.resize(size_t(count * _samples.format.framesPerPacket * stored().sample()));
                readFrames(frames.data());
                for (size_t track = 0; track < _channels.size(); track++) {
                    pickChannels(frames, stored(), _channels[track], some);
                    store(track, block, count, [&](std::byte *to) { std::ranges::copy(some, to); });
                }
            }
            // `_done` counts finished blocks, since `_next` also includes those still in progress.
            // A true result ends this thread, and `run` then checks for cancellation.
            if (_task.progressTask(double(++_done) / double(_blocks)))
                return;
        }
    }

    /// Reads frames of all channels, in the format in which the sound is stored.
    void read(int64_t first, int64_t count, SampleDecoder &decoder, std::vector<std::byte> &packets,
              std::byte *to) {
        const int64_t position = _samples.position + first * _samples.format.bytesPerPacket;
        const int64_t bytes = count * _samples.format.bytesPerPacket;
        // Samples that are already in the stored format are read directly into the target, without
        // a detour through `packets`.
        const bool asTheyAre = _samples.format == stored().format();
        packets.resize(asTheyAre ? 0 : size_t(bytes));
        // The header promises that all packets exist, so a short read is an error. The target
        // stays incomplete, but `run` then discards all fragments.
        if (_file.ReadBlock(asTheyAre ? to : packets.data(), position, bytes) < bytes) {
            _failed = true;
            return;
        }
        // The size in bits follows from the stored bytes: 2 bytes request 16-bit integers, while 4
        // bytes request 32, which stands for floats.
        if (!asTheyAre)
            decoder.decode(packets.data(), count, int(8 * _sampleBytes), to);
        // Samples of 4 bytes are floats here, because integers of 32 bits are converted too.
        // Smaller ones are integers, which can't be infinite or NaN.
        if (_sampleBytes == 4)
            silenceNonFinite(reinterpret_cast<float *>(to),
                             count * _samples.format.framesPerPacket * _samples.format.channels);
    }

    // Each call writes to a slot of its own in vectors that already have their final size, so the
    // threads need no lock.
    void store(size_t track, int64_t block, int64_t packets, const QMDataFragment::Fill &fill) {
        QMSoundQuality quality = qualityOf(track);
        quality.setBytes(int(_sampleBytes));
        _fragments[track][size_t(block)] =
            PackedFragment::store(quality, packets * _samples.format.framesPerPacket, fill);
    }

    /// Returns whether the track has all channels of the file, in the same order.
    bool isWhole(size_t track) const { return _channels[track].size() == _samples.format.channels; }
    /// Returns the quality of the decoded frames.
    QMSoundQuality stored() const {
        return {_samples.format.rate, int(_sampleBytes), int(_samples.format.channels)};
    }

    CFile &_file;
    const StoredSamples &_samples;
    const std::vector<std::vector<int>> &_channels; ///< for each track
    QMProcessing &_task;
    const size_t _sampleBytes; ///< of the decoded samples
    const int64_t _blockPackets;
    const int64_t _blocks;
    std::vector<Fragments> _fragments; ///< for each track
    // The next block to hand out, and the number of finished ones.
    std::atomic<int64_t> _next = 0, _done = 0;
    // Set by a short read. It ends the loops of all threads.
    std::atomic<bool> _failed = false;
};

} // namespace

// For example, 16-bit integers take 2 bytes and 24-bit ones 3. Integers of 32 bits, floats of any
// size and codecs become floats of 4 bytes.
int bytesToStore(const StreamDescription &format) {
    return format.isPcm() && !format.isFloat() && format.bitsPerChannel <= 24 ? int(format.bitsPerChannel) / 8
                                                                              : 4;
}

void silenceNonFinite(float *samples, int64_t count) {
    // The difference is 0 for every finite value, but NaN for infinities and NaN, and NaN equals
    // nothing. This relies on the IEEE rules, so compiler options that assume finite maths would
    // break it.
    for (int64_t i = 0; i < count; i++)
        samples[i] = samples[i] - samples[i] == 0 ? samples[i] : 0;
}

bool isPossibleSound(double rate, int channels) {
    return QMSoundQuality::isRate(rate) && channels >= 1 && channels <= platform::AudioBuffers::Most;
}

// Splits the samples into fragments as long as the blocks of Work, each of which refers to its
// range of the file. In linear PCM a packet is one frame, so packets can be counted with
// bytesPerFrame. Without packets, the sound has no fragments.
static QMSoundData referTo(const std::shared_ptr<SourceFile> &file, const StoredSamples &samples) {
    const StreamDescription &format = samples.format;
    const int64_t most = packetsAtOnce(samples);
    std::vector<std::shared_ptr<const QMDataFragment>> fragments;
    for (int64_t first = 0; first < samples.packets; first += most)
        fragments.push_back(std::make_shared<const FileFragment>(
            file, format, samples.position + first * format.bytesPerFrame,
            std::min(most, samples.packets - first)));
    return QMSoundData({format.rate, 4, int(format.channels)}, fragments);
}

// The function is a try block as a whole, so a QMStorageError that arrives here becomes an error
// result with its text.
Result<std::vector<QMSoundData>> readSamples(const std::shared_ptr<SourceFile> &file,
                                             const StoredSamples &samples,
                                             const std::vector<std::vector<int>> &channels,
                                             QMProcessing &task) try {
    const bool isWhole = channels.size() == 1 && channels.front().size() == samples.format.channels;
    // If the file can't stay open, even plain PCM is copied by Work, because fragments that refer
    // to it would need it later.
    if (isWhole && samples.format.isPcm() && SourceFile::canStayOpen())
        return std::vector<QMSoundData>{referTo(file, samples)};
    return Work(*file, samples, channels, task).run();
} catch (const QMStorageError &error) {
    return platform::errorWithText(error.what());
}

Result<QMSoundFormatReader::Tracks> readTracks(const std::shared_ptr<SourceFile> &file,
                                               const StoredSamples &samples,
                                               const std::vector<TrackChannels> &layout, QMProcessing &task) {
    std::vector<std::vector<int>> channels;
    for (const TrackChannels &track : layout)
        channels.push_back(track.channels);
    // The sounds have the same order as `layout`, so the index below connects each with its track.
    // If reading fails, there are no tracks at all.
    const auto sounds = readSamples(file, samples, channels, task);
    if (!sounds)
        return sounds.error();
    QMSoundFormatReader::Tracks tracks;
    for (size_t i = 0; i < layout.size(); i++)
        tracks.push_back(trackForChannels((*sounds)[i], layout[i]));
    return tracks;
}

void describeSamples(const StreamDescription &format, int bits, QVariantMap &metadata) {
    // Several frames per packet mean ADPCM here, as the other formats have one. `bits` is ignored
    // for it.
    if (format.framesPerPacket > 1) {
        metadata[key::Codec] = "ADPCM";
        metadata[key::BitDepth] = 16;
        if (format.formatId == SampleDecoder::AppleAdpcm)
            metadata[key::CodecId] = qint64(format.formatId); // used by the next save
        return;
    }
    // Floats get a code of their own for the name, since their format ID is that of linear PCM.
    // The metadata keeps the real ID.
    const uint32_t code = format.isFloat() ? platform::fourChars("fl32") : format.formatId;
    metadata[key::Codec] = QMSoundFormat::stringForFormat(code);
    metadata[key::CodecId] = qint64(format.formatId);
    metadata[key::BitDepth] = qint64(format.isPcm() ? bits : 16);
    // Integers of 32 bits are noted, for example, and floats of 64 bits, but not floats of 32
    // bits.
    if (bits > (format.isFloat() ? 32 : 24)) // more than the format itself implies
        notePart(metadata, FilePart::FineSamples);
}
