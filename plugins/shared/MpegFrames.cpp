#include "plugins/shared/MpegFrames.h"

#include "framework/base/CFile.h"
#include "framework/formats/QMSoundFormatFile.h"
#include "framework/model/CTempFile.h"
#include "framework/services/QMProcessing.h"
#include "platform/base/Errors.h"

#include <QCoreApplication>
#include <QtEndian>
#include <algorithm>
#include <cmath>
#include <utility>

using platform::Result;

namespace {

constexpr int MostPadding = 4;
constexpr double SmallestFrame = 24, LargestFrame = 1441; // bytes

/// Returns the size of an APE tag. Its header contains the number of bytes that follow, its footer the number
/// of bytes before it.
int64_t bytesOfApeTag(QByteArrayView bytes) {
    constexpr int64_t HeaderBytes = 32;
    if (bytes.size() < HeaderBytes)
        return bytes.size();
    const bool isHeader = qFromLittleEndian<quint32>(bytes.data() + 20) >> 29 & 1;
    return HeaderBytes + (isHeader ? qFromLittleEndian<quint32>(bytes.data() + 12) : 0);
}

/// Returns the size of a tag at the start of the bytes, or 0 if there is none. Files that were joined may
/// have tags between them.
int64_t bytesOfTag(QByteArrayView bytes) {
    if (bytes.startsWith("TAG"))
        return TrailingTagBytes;
    if (bytes.startsWith("APETAGEX"))
        return bytesOfApeTag(bytes);
    if (bytes.startsWith("LYRICSBEGIN")) {
        constexpr QByteArrayView Old = "LYRICSEND", New = "LYRICS200";
        const auto end = std::min(size_t(bytes.indexOf(Old)), size_t(bytes.indexOf(New)));
        return end < size_t(bytes.size()) ? int64_t(end) + Old.size() : 0;
    }
    const bool isKnown =
        bytes.size() > 3 && bytes[3] >= 2 && bytes[3] <= 4; // excludes data that only looks like a tag
    return isKnown ? bytesOfLeadingTag(bytes) : 0;
}

/// A part of a file, with a section of it in memory.
class Stretch {
public:
    Stretch(CFile &file, int64_t end) : _file(file), _end(end) {}

    /// Returns the bytes at a position: enough for several frames, or all up to the end.
    QByteArrayView at(int64_t position) {
        constexpr int64_t Frames = 1 << 14, Stretch = 1 << 20;
        const int64_t wanted = std::min(position + Frames, _end);
        if (position < _start || wanted > _start + _bytes.size()) {
            _start = position;
            _bytes.resize(std::clamp<int64_t>(_end - position, 0, Stretch));
            _bytes.truncate(_file.ReadBlock(_bytes.data(), position, _bytes.size()));
        }
        return QByteArrayView(_bytes).sliced(std::min<int64_t>(position - _start, _bytes.size()));
    }

    /// Returns the position where frames continue behind other data.
    int64_t nextFrames(int64_t from) {
        constexpr int Sure = 4;
        while (from < _end && !bytesOfTag(at(from)) && !MpegFrame::begins(at(from), Sure))
            from++;
        return from;
    }

private:
    CFile &_file;
    const int64_t _end;
    int64_t _start = 0;
    QByteArray _bytes;
};

/// The frames that one encoder has written. Files that were joined have several parts, and the information at
/// the beginning of each tells about that part alone.
struct Part {
    MpegInfo told;
    int64_t start = 0, end = 0;
    double frames = 0, bytes = 0; ///< found; the bytes include the frame with the information
    std::vector<MpegFrames::Gap> gaps;

    /// Sets how many frames are missing in each gap, from the mean of the file if the information doesn't
    /// tell. Less than the given part of a frame doesn't count.
    void measureGaps(double framesPerByte, double framesPerSecond, bool endsInFrame, double least) {
        if (lacksFrames())
            framesPerByte =
                missing() / (hasLostBytes(framesPerSecond, endsInFrame) ? bytesInGaps() : missingBytes());
        else if (isOnlyInterrupted())
            framesPerByte = 0;
        else if (hasCutFrames(framesPerByte))
            framesPerByte = missing() / bytesInGaps();
        for (MpegFrames::Gap &gap : gaps)
            gap.frames = int64_t(double(gap.end - gap.start) * framesPerByte + 1 - least);
    }

private:
    double missing() const { return double(told.frames) - frames; }
    double missingBytes() const { return double(told.bytes) - bytes; }
    double bytesInGaps() const {
        double sum = 0;
        for (const MpegFrames::Gap &gap : gaps)
            sum += double(gap.end - gap.start);
        return sum;
    }

    /// The gaps were frames: as many bytes are missing as these have had.
    bool lacksFrames() const {
        return missingBytes() >= std::max(bytesInGaps(), missing() * SmallestFrame) &&
               missingBytes() <= missing() * LargestFrame;
    }
    /// Some of these bytes aren't in the file any more, so the gaps are shorter than the frames were. But a
    /// file that was cut may have kept its old number, and some programs count one frame too many.
    bool hasLostBytes(double framesPerSecond, bool endsInFrame) const {
        return !endsInFrame && end - start < told.bytes && missing() > 1 && missing() <= framesPerSecond;
    }
    /// Other data was inserted between frames, all of which are there.
    bool isOnlyInterrupted() const {
        return told.frames > 0 && std::abs(missing()) <= 1 && missingBytes() < SmallestFrame;
    }
    /// Other data was inserted in the middle of frames.
    bool hasCutFrames(double framesPerByte) const {
        return told.frames > 0 && missing() >= 0 && missing() <= bytesInGaps() * framesPerByte + 1;
    }
};

} // namespace

int64_t bytesOfLeadingTag(QByteArrayView bytes) {
    constexpr int TagHeaderBytes = 10;
    if (bytes.size() < TagHeaderBytes || !bytes.startsWith("ID3"))
        return 0;
    int64_t size = 0;
    for (int i = 6; i < TagHeaderBytes; i++)
        size = size << 7 | (bytes[i] & 0x7F);
    const bool hasFooter = bytes[5] & 0x10;
    return size == 0 ? 0 : size + TagHeaderBytes * (hasFooter ? 2 : 1);
}

QByteArray trailingTag(CFile &file, int64_t leading) {
    const int64_t start = file.GetStreamLength() - TrailingTagBytes;
    if (start < leading)
        return {};
    file.SetMarker(start);
    const QByteArray tag = file.ReadBytes(TrailingTagBytes);
    return tag.startsWith("TAG") ? tag : QByteArray();
}

MpegFrames MpegFrames::find(CFile &file, int64_t start, int64_t end) {
    Stretch audio(file, end);
    MpegFrames found{.start = start, .end = end};
    std::optional<MpegInfo> &info = found.info;
    double frames = 0, bytes = 0, squares = 0, seconds = 0;
    int64_t soundEnd = start;
    std::optional<MpegFrame> first;
    std::vector<Part> parts = {{.start = start, .end = end}};
    bool isEven = true;
    for (int64_t position = start; position < end;) {
        const QByteArrayView rest = audio.at(position);
        const std::optional<MpegFrame> frame = MpegFrame::at(rest);
        const QByteArrayView next = rest.sliced(frame ? std::min<int64_t>(frame->bytes, rest.size()) : 0);
        if (const int64_t tag = bytesOfTag(rest)) {
            position += tag;
        } else if (frame &&
                   (next.size() < MpegFrame::HeaderBytes || MpegFrame::at(next) || bytesOfTag(next))) {
            const int64_t place = std::exchange(position, position + frame->bytes);
            if (const std::optional<MpegInfo> told = MpegInfo::in(rest)) {
                parts.back().end = place;
                parts.push_back({.told = *told, .start = place, .end = end, .bytes = double(frame->bytes)});
                if (frames == 0 && !info) {
                    info = told;
                    continue;
                }
            } else {
                parts.back().frames++;
                parts.back().bytes += double(frame->bytes);
            }
            if (frames++ == 0)
                first = frame;
            isEven &= position <= end && frame->goesWith(*first) && (frames == 1 || place == soundEnd);
            found.places.push_back(place);
            soundEnd = position;
            found.haveOneRate &= std::abs(frame->bytes - first->bytes) <= MostPadding;
            bytes += double(frame->bytes);
            squares += double(frame->bytes) * double(frame->bytes);
            seconds += double(frame->samples) / frame->rate;
        } else {
            const int64_t goesOn = audio.nextFrames(position + 1);
            if (frames > 0 && goesOn < end)
                parts.back().gaps.push_back({position, goesOn, 0});
            position = goesOn;
        }
    }
    if (frames == 0)
        return found;
    if (!isEven)
        found.places.clear();
    found.bitRate = bytes / seconds / 125;
    found.busyRate = squares / bytes * frames / seconds / 125;
    found.count = std::llround(frames);

    std::erase_if(parts.back().gaps, [&](const Gap &gap) { return gap.start >= soundEnd; });
    const bool endsInFrame = soundEnd > end;
    // Where files were joined or cut into each other, a part of a frame may be left.
    const double least = info && frames > double(info->frames) ? 0.9 : 0.5;
    double all = frames;
    // A download that was stopped may have its full size already.
    bool isDamaged = endsInFrame || (info && soundEnd < start + info->bytes && start + info->bytes <= end);
    for (Part &part : parts) {
        part.measureGaps(frames / bytes, frames / seconds, endsInFrame, least);
        isDamaged |= !part.gaps.empty();
        for (const Gap &gap : part.gaps) {
            all += double(gap.frames);
            if (gap.frames > 0 || double(gap.end - gap.start) > LargestFrame)
                found.gaps.push_back(gap);
        }
    }
    found.seconds = seconds * (all / frames);
    found.isCutOff = isDamaged && info && (double(info->frames) - all) * seconds / frames > 1;
    return found;
}

Result<> MpegFrames::checkSound(CFile &file, int64_t start) {
    constexpr int64_t MostBefore = 1 << 20;
    if (find(file, start, std::min(file.GetStreamLength(), start + MostBefore)).count > 0)
        return {};
    return platform::errorWithText(QCoreApplication::translate(
        "MpegFrames", "There is no sound in this file, whatever its name says. It was left as it was."));
}

/// Returns a frame that ends before its first channel. Decoders deliver no sound for it, but count its
/// duration.
static QByteArray silentAacFrame(QByteArrayView frame) {
    constexpr char End = char(0xE0);
    QByteArray silent = frame.first(MpegFrame::AacHeaderBytes).toByteArray() + End;
    silent[1] = char(silent[1] | MpegFrame::NoChecksum);
    silent[3] = char(silent[3] & ~3); // the following 13 bits contain the size, which is 8
    silent[4] = 1;
    silent[5] = char(silent[5] & 0x1F);
    silent[6] = char(silent[6] & ~3);
    return silent;
}

/// Returns a silent frame of the same format as the one at the start of these bytes.
static QByteArray silentFrame(QByteArrayView frame) {
    if (MpegFrame::at(frame)->layer == MpegFrame::Aac)
        return silentAacFrame(frame);
    QByteArray silent = frame.first(MpegFrame::HeaderBytes).toByteArray();
    silent[1] = char(silent[1] | MpegFrame::NoChecksum);
    silent[2] = char(silent[2] & ~MpegFrame::Padding);
    return silent.leftJustified(MpegFrame::at(silent)->bytes, '\0');
}

/// The data of a frame may begin in previous frames. If these are missing, so that only some of the bytes are
/// known, the frame has to be silent: then this returns its replacement. Returns an empty array if the frame
/// can stay.
static QByteArray frameWithoutStart(QByteArrayView frame, int64_t known) {
    const std::optional<MpegFrame> header = MpegFrame::at(frame);
    const int checksum = frame[1] & MpegFrame::NoChecksum ? 0 : 2;
    const qsizetype sound = MpegFrame::HeaderBytes + checksum + header->sideInfo;
    if (header->layer != 3 || frame.size() < sound)
        return {};
    // The field for the beginning of the data has 9 bits in version 1, and 8 in others.
    const char first = frame[MpegFrame::HeaderBytes + checksum];
    const char second =
        char(frame[MpegFrame::HeaderBytes + checksum + 1] & (header->version == 1 ? 0x80 : 0));
    const int back = header->version == 1 ? quint8(first) << 1 | quint8(second) >> 7 : quint8(first);
    if (back <= known)
        return {};
    QByteArray silent = frame.toByteArray();
    silent[1] = char(silent[1] | MpegFrame::NoChecksum);
    std::fill(silent.begin() + MpegFrame::HeaderBytes, silent.begin() + sound, '\0');
    silent[MpegFrame::HeaderBytes] = first;
    silent[MpegFrame::HeaderBytes + 1] = second;
    return silent; // keeps the bytes that later frames need
}

namespace {

class Mending {
public:
    Mending(CFile &file, CFile &copy, QMProcessing &task) : _file(file), _copy(copy), _task(task) {}

    Result<> fill(const MpegFrames &frames) {
        _file.SetMarker(frames.start);
        for (const MpegFrames::Gap &gap : frames.gaps) {
            if (Result<> copied = copyTo(gap.start); !copied)
                return copied;
            fillGap(gap);
        }
        return copyTo(frames.end);
    }

private:
    Result<> copyTo(int64_t end) {
        return copyBytes(_file, end - _file.GetMarker(), _copy, [&](double) { return _task.cancelled(); });
    }
    QByteArray nextFrame() {
        const int64_t start = _file.GetMarker();
        const std::optional<MpegFrame> frame = MpegFrame::at(_file.ReadBytes(MpegFrame::AacHeaderBytes));
        _file.SetMarker(start);
        return frame ? _file.ReadBytes(frame->bytes) : QByteArray();
    }
    void write(const QByteArray &bytes) { _copy.WriteData(bytes.constData(), bytes.size()); }

    void fillGap(const MpegFrames::Gap &gap) {
        _file.SetMarker(gap.end);
        QByteArray frame = nextFrame();
        if (!frame.isEmpty()) // an empty frame means that this is a tag
            for (int64_t i = 0; i < gap.frames; i++)
                write(silentFrame(frame));
        int64_t known = 0;
        for (; !frame.isEmpty(); frame = nextFrame()) {
            const QByteArray silent = frameWithoutStart(frame, known);
            if (silent.isEmpty())
                break;
            write(silent);
            known += silent.size() - MpegFrame::HeaderBytes - MpegFrame::at(silent)->sideInfo;
        }
        _file.SetMarker(_file.GetMarker() - frame.size());
    }

    CFile &_file, &_copy;
    QMProcessing &_task;
};

} // namespace

Result<std::unique_ptr<CTempFile>> MpegFrames::mendedCopy(CFile &file, QMProcessing &task) const {
    if (gaps.empty())
        return nullptr;
    auto copy = std::make_unique<CTempFile>();
    copy->CheckSpace(file.GetStreamLength());
    if (Result<> filled = Mending(file, *copy, task).fill(*this); !filled)
        return filled.error();
    copy->CloseFile(); // writes the file to the disk
    if (Result<> written = resultOf(*copy); !written)
        return written.error();
    return copy;
}
