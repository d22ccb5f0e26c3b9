#pragma once

#include "framework/model/QMSoundQuality.h"
#include "framework/model/QMSummary.h"

#include <memory>
#include <utility>
#include <vector>

class QMDataFragment;

/// The samples of a sound, of a second or of a day, as a value: cutting and joining answers other data and
/// leaves this as it is. Only references to fragments move, so an edit costs the same whatever the length, a
/// copy costs nothing, and who reads it is not disturbed by who edits. Positions count frames.
class QMSoundData {
public:
    explicit QMSoundData(const QMSoundQuality &quality);
    static QMSoundData silence(const QMSoundQuality &quality, int64_t frames);
    /// Stores interleaved frames. Throws a QMStorageError.
    static QMSoundData store(const QMSoundQuality &quality, const void *samples, int64_t frames);
    /// One behind the other.
    QMSoundData(const QMSoundQuality &quality,
                const std::vector<std::shared_ptr<const QMDataFragment>> &fragments);

    const QMSoundQuality &quality() const { return _quality; }
    int64_t length() const;

    /// Interleaved frames; silence for what lies outside. Throws a QMStorageError.
    void read(void *to, int64_t position, int64_t frames) const;
    /// The same as integers of so many bytes, which is quicker. No: some samples are not kept as such.
    bool readIntegers(void *to, int64_t position, int64_t frames, int bytes) const;

    QMSoundData part(int64_t from, int64_t to) const;
    /// This with a range replaced by other data of the same quality: inserted, cut out or overwritten.
    QMSoundData replaced(int64_t from, int64_t to, const QMSoundData &by) const;
    QMSoundData joined(const QMSoundData &end) const { return replaced(length(), length(), end); }
    /// The same samples, played faster or slower.
    QMSoundData withRate(double rate) const {
        QMSoundData data = *this;
        data._quality.setRate(rate);
        return data;
    }

    /// What columns of pixels show. Each reaches from a bound to the next one and gets a peak for every
    /// channel; nothing is seen in those outside the sound. Only columns of less than 512 frames read
    /// samples, and throw a QMStorageError if that fails; others see what is up to 511 frames around.
    /// Samples that nobody has looked at yet take a while. Who doesn't wait sees nothing there, and the
    /// answer is no as long as there may be more to see later.
    bool summarise(const std::vector<int64_t> &bounds, QMPeak *peaks, bool waits = true) const;
    /// The peak of a range. At a coarser look than single frames it may take in up to 511 frames around.
    QMPeak peak(int channel, int64_t from, int64_t to) const;

    /// Where its samples are. Silence is nowhere.
    std::vector<std::weak_ptr<const QMDataFragment>> fragments() const;

private:
    /// A stretch of a fragment; of silence when there is none.
    struct Piece {
        std::shared_ptr<const QMDataFragment> fragment;
        int64_t offset; ///< in the fragment
        int64_t start;  ///< in the sound
        int64_t length;
        // A fragment's summary counts in steps. Where the piece begins or ends within one, only its own part
        // of that step may count, or what was cut away would still be seen.
        std::shared_ptr<const QMSummary> head, tail;

        int64_t end() const { return start + length; }
        /// The stretch of the fragment between head and tail.
        std::pair<int64_t, int64_t> wholeSteps() const;
        QMPeak peak(int channel, int64_t from, int64_t to) const;
    };
    using Pieces = std::vector<Piece>;

    QMSoundData(const QMSoundQuality &quality, Pieces pieces);
    Pieces::const_iterator pieceAt(int64_t position) const;
    /// Zeroes what is silent, and has a function read the rest of a range: frames of a fragment, to a place.
    /// It answers whether it could.
    template <class Read>
    bool readPieces(void *to, int64_t position, int64_t frames, int64_t frameBytes, const Read &read) const;
    void copyTo(Pieces &pieces, int64_t from, int64_t to) const;
    void summariseEnds(Piece &piece) const;
    void summariseSamples(const std::vector<int64_t> &bounds, QMPeak *peaks) const;

    QMSoundQuality _quality;
    std::shared_ptr<const Pieces> _pieces; // in their order, without holes
};
