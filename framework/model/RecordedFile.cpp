#include "framework/model/RecordedFile.h"

#include "framework/model/QMDataFragment.h"
#include "platform/base/FourChars.h"
#include "platform/base/Log.h"

#include <QCoreApplication>
#include <QDateTime>
#include <QRandomGenerator>
#include <cmath>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <vector>

static_assert(sizeof(WaveHeader) == 104);

/// Returns an identifier in the byte order of the file.
static consteval uint32_t id(const char (&name)[5]) { return __builtin_bswap32(platform::fourChars(name)); }

namespace {

/// The extension of the format for more than two channels.
struct [[gnu::packed]] Speakers {
    uint16_t bits;
    uint32_t mask;
    uint16_t tag; ///< the format of the samples
    std::array<uint8_t, 14> kind = {0, 0, 0, 0, 0x10, 0, 0x80, 0, 0, 0xAA, 0, 0x38, 0x9B, 0x71};
};

struct Filler {
    uint32_t type, bytes;
};

} // namespace

WaveHeader::WaveHeader(const QMSoundQuality &quality, uint32_t speakers) :
    type(id("WAVE")),
    sizesBytes(28),
    format(id("fmt ")),
    formatBytes(18),
    tag(quality.bytes() == 4 ? 3 : 1),
    channels(uint16_t(quality.channels())),
    rate(uint32_t(std::lround(quality.rate()))),
    bytesPerSecond(rate * uint32_t(quality.sample())),
    frameBytes(uint16_t(quality.sample())),
    bits(uint16_t(quality.bytes() * 8)),
    data(id("data")) {
    if (channels > 2) {
        const Speakers more = {bits, speakers, tag};
        static_assert(sizeof more == sizeof extension);
        std::memcpy(extension.data(), &more, sizeof more);
        tag = 0xFFFE;
        extensionBytes = sizeof extension;
        formatBytes += sizeof extension;
    } else {
        const Filler filler = {id("JUNK"), sizeof extension - sizeof filler};
        std::memcpy(extension.data(), &filler, sizeof filler);
    }
    setLength(0);
}

bool WaveHeader::isWave() const { return type == id("WAVE"); }
bool WaveHeader::hasThisLayout() const { return data == id("data") && frameBytes > 0; }

void WaveHeader::setLength(int64_t bytesOfSamples, int64_t bytesBehind) {
    constexpr uint32_t InSizes = std::numeric_limits<uint32_t>::max();
    longFormBytes = int64_t(sizeof *this) - 8 + bytesOfSamples + bytesBehind;
    longDataBytes = bytesOfSamples;
    frames = bytesOfSamples / frameBytes;
    const bool isLong = longFormBytes >= InSizes;
    form = isLong ? id("RF64") : id("RIFF");
    sizes = isLong ? id("ds64") : id("JUNK");
    formBytes = isLong ? InSizes : uint32_t(longFormBytes);
    dataBytes = isLong ? InSizes : uint32_t(bytesOfSamples);
}

int64_t WaveHeader::bytesBehind() const {
    return longFormBytes - (int64_t(sizeof *this) - 8) - longDataBytes;
}

QByteArray TagChunk::with(const QByteArray &tag) {
    const TagChunk header = {id("ID3 "), uint32_t(tag.size())};
    const QByteArray filler(tag.size() % 2, '\0');
    return QByteArray(reinterpret_cast<const char *>(&header), sizeof header) + tag + filler;
}

bool TagChunk::isWhole(const QByteArray &chunk) {
    TagChunk header = {};
    std::memcpy(&header, chunk.constData(), std::min(sizeof header, size_t(chunk.size())));
    return chunk.size() == qsizetype(sizeof header) + header.bytes + header.bytes % 2;
}

RecordingFiles::RecordingFiles() :
    name(QDateTime::currentDateTime().toString("yyyyMMdd-HHmmss-") +
         QString::number(QRandomGenerator::global()->generate64(), 36)) {}

void RecordingFiles::setTag(const QByteArray &tag) {
    store(&RecordingFiles::_tag, ".id3", TagChunk::with(tag));
}

void RecordingFiles::noteSaved() {
    if (!_isSaved.exchange(true))
        store(&RecordingFiles::_saved, ".saved", {});
}

void RecordingFiles::store(std::unique_ptr<CTempFile> RecordingFiles::*place, const char *extension,
                           const QByteArray &content) {
    _storing.async([=, self = shared_from_this()] {
        try {
            auto file = std::make_unique<CTempFile>("_" + self->name + extension);
            file->Store(content.constData(), 0, content.size());
            self.get()->*place = std::move(file);
        } catch (const QMStorageError &error) {
            qCWarning(platform::logger)
                << "After a crash a recording would not be as it is:" << extension << error.what();
        }
    });
}

/// Called by exit(). If the desktop goes away, Qt calls exit() in the middle of the work. The program then
/// ends as in a crash, so that the next start restores the recording.
static void endAsInCrash() {
    if (QCoreApplication::instance())
        std::_Exit(EXIT_FAILURE);
}

RecordedFile::RecordedFile(const std::shared_ptr<const RecordingFiles> &recording, int64_t start,
                           const QMSoundQuality &quality, uint32_t speakers) :
    CTempFile("_" + recording->name + "_" + QString::number(start) + ".wav"),
    _recording(recording),
    _isUnsigned(quality.bytes() == 1),
    _header(quality, speakers) {
    // exit() begins with what was registered last. So this comes before the handler that deletes all
    // temporary files, and before objects that own recordings are destroyed.
    [[maybe_unused]] static const int registered = std::atexit(endAsInCrash);
}

static void changeSigns(std::byte *samples, int64_t count) {
    for (int64_t i = 0; i < count; i++)
        samples[i] ^= std::byte(0x80);
}

void RecordedFile::append(const void *samples, int64_t bytes) {
    std::vector<std::byte> changed;
    if (_isUnsigned) {
        changed.assign(static_cast<const std::byte *>(samples),
                       static_cast<const std::byte *>(samples) + bytes);
        changeSigns(changed.data(), bytes);
        samples = changed.data();
    }
    Store(samples, int64_t(sizeof _header) + length(), bytes);
    WaveHeader header = _header;
    header.setLength(length() + bytes);
    Store(&header, 0, sizeof header);
    _header = header;
}

void RecordedFile::read(void *to, int64_t position, int64_t bytes) {
    Load(to, int64_t(sizeof _header) + position, bytes);
    if (_isUnsigned)
        changeSigns(static_cast<std::byte *>(to), bytes);
}
