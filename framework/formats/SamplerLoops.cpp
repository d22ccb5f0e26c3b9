/*
 * Keeps the sampler loops of a WAV file as raw bytes in the metadata, beside the rate that their
 * positions count in. Positions are converted only when the chunk is asked for at another rate.
 * Edits go the same way: they fetch the chunk at their own rate, shift its loops and store it
 * again with that rate.
 */
#include "framework/formats/SamplerLoops.h"

#include "framework/formats/FileParts.h"
#include "framework/model/QMMarker.h"
#include "framework/model/QMSoundSelection.h"
#include "platform/base/FourChars.h"

#include <QtEndian>
#include <cmath>

namespace {

constexpr char Key[] = "QMWaveLoops";

// The positions of the fields.
constexpr qsizetype Period = 8, Count = 28, FirstLoop = 36, LoopBytes = 24, Start = 8, End = 12;

/// The first and the last frame of a loop.
struct Loop {
    int64_t first, last;
};

// The stated count is capped by what fits: a chunk of 60 bytes has room for (60 - 36) / 24 = 1
// loop, even if it claims 5. One shorter than the fixed fields has none.
qsizetype countIn(const QByteArray &chunk) {
    if (chunk.size() < FirstLoop)
        return 0;
    return std::min<qsizetype>(qFromLittleEndian<quint32>(chunk.constData() + Count),
                               (chunk.size() - FirstLoop) / LoopBytes);
}

/// Calls a function that changes each loop.
template <class Change> void changeLoops(QByteArray &chunk, const Change &change) {
    for (qsizetype i = 0; i < countIn(chunk); i++) {
        char *fields = chunk.data() + FirstLoop + i * LoopBytes;
        Loop loop = {qFromLittleEndian<quint32>(fields + Start), qFromLittleEndian<quint32>(fields + End)};
        change(loop);
        qToLittleEndian(quint32(loop.first), fields + Start);
        qToLittleEndian(quint32(loop.last), fields + End);
    }
}

QVariantMap valueOf(const QByteArray &chunk, double rate) { return {{"chunk", chunk}, {"rate", rate}}; }

} // namespace

void readLoops(const QByteArray &chunk, double rate, QVariantMap &metadata) {
    if (countIn(chunk) > 0)
        metadata[Key] = valueOf(chunk, rate);
}

std::optional<KeptChunk> loopsFor(const QVariantMap &metadata, double rate) {
    const QVariantMap loops = metadata[Key].toMap();
    QByteArray chunk = loops["chunk"].toByteArray();
    const double oldRate = loops["rate"].toDouble();
    if (countIn(chunk) == 0 || !(oldRate > 0)) // documents may contain invalid data
        return {};
    if (const double ratio = rate / oldRate; ratio != 1) {
        // The period is the length of one frame in nanoseconds, so it changes with the rate: 44100
        // Hz gives 22676.
        constexpr double Nanoseconds = 1e9;
        qToLittleEndian(quint32(std::lround(Nanoseconds / rate)), chunk.data() + Period);
        changeLoops(chunk, [ratio](Loop &loop) {
            // The last frame belongs to the loop, so the position after it is scaled: at twice the
            // rate, 0 to 99 becomes 0 to 199, not 198.
            loop = {scaledPosition(loop.first, ratio), scaledPosition(loop.last + 1, ratio) - 1};
        });
    }
    return KeptChunk{platform::fourChars("smpl"), chunk};
}

bool moveLoops(QVariantMap &metadata, const QMSoundSelection &range, int64_t newLength, double rate) {
    const std::optional<KeptChunk> loops = loopsFor(metadata, rate);
    if (!loops || newLength == range.length())
        return false;
    QByteArray chunk = loops->content;
    bool isCut = false;
    changeLoops(chunk, [&](Loop &loop) {
        const int64_t shift = loop.first >= range.end() ? newLength - range.length() : 0;
        // Equal lengths have returned above, so a shift of 0 means that the loop begins before the
        // range's end. If the range from 100 to 200 shrinks to 50 frames, a loop from 300 to 400
        // moves to 250 to 350, one from 0 to 99 stays, and one from 0 to 100 is cut.
        isCut = isCut || (shift == 0 && loop.last >= range.start());
        loop = {loop.first + shift, loop.last + shift};
    });
    if (isCut) {
        metadata.remove(Key);
        notePart(metadata, FilePart::Loops);
    } else {
        metadata[Key] = valueOf(chunk, rate);
    }
    return true;
}
