#pragma once

#include "framework/model/QMSoundQuality.h"
#include "framework/model/QMSummary.h"

#include <memory>
#include <utility>
#include <vector>

class QMDataFragment;

/// The samples of a sound, from a second to a day long, as a value: cutting and joining return new data and
/// leave this object unchanged. Edits only rearrange references to fragments, so their duration doesn't
/// depend on the length. Copies are cheap, and reading isn't disturbed by edits. Positions are in frames.
class QMSoundData {
public:
    explicit QMSoundData(const QMSoundQuality &quality);
    static QMSoundData silence(const QMSoundQuality &quality, int64_t frames);
    /// Stores interleaved frames. Throws a QMStorageError.
    static QMSoundData store(const QMSoundQuality &quality, const void *samples, int64_t frames);
    /// Joins the fragments in their order.
    QMSoundData(const QMSoundQuality &quality,
                const std::vector<std::shared_ptr<const QMDataFragment>> &fragments);

    const QMSoundQuality &quality() const { return _quality; }
    int64_t length() const;

    /// Reads interleaved frames. Positions outside the sound give silence. Throws a QMStorageError.
    void read(void *to, int64_t position, int64_t frames) const;
    /// Does the same for integers of that many bytes, which is faster. Returns false if some samples aren't
    /// stored in this form.
    bool readIntegers(void *to, int64_t position, int64_t frames, int bytes) const;

    QMSoundData part(int64_t from, int64_t to) const;
    /// Returns a copy in which a range is replaced by other data of the same quality. This can insert, delete
    /// and overwrite.
    QMSoundData replaced(int64_t from, int64_t to, const QMSoundData &by) const;
    QMSoundData joined(const QMSoundData &end) const { return replaced(length(), length(), end); }
    /// Returns the same samples with another rate, so that they play faster or slower.
    QMSoundData withRate(double rate) const {
        QMSoundData data = *this;
        data._quality.setRate(rate);
        return data;
    }

    /// Finds the peaks for drawing columns of pixels. Each column reaches from one bound to the next, and
    /// gets a peak for every channel; columns outside the sound get none. Samples are read, and a
    /// QMStorageError is thrown on failure, only for columns of less than 512 frames; wider ones may include
    /// up to 511 frames around them. Parts that haven't been summarised yet take some time: if waits is
    /// false, they are left out, and the function returns false as long as they may become available.
    bool summarise(const std::vector<int64_t> &bounds, QMPeak *peaks, bool waits = true) const;
    /// Returns the peak of a range. Unless the range is short, it may include up to 511 frames around it.
    QMPeak peak(int channel, int64_t from, int64_t to) const;

    /// Returns the fragments that store the samples. Silence has none.
    std::vector<std::weak_ptr<const QMDataFragment>> fragments() const;

private:
    /// A part of a fragment, or of silence if the fragment is null.
    struct Piece {
        std::shared_ptr<const QMDataFragment> fragment;
        int64_t offset; ///< position in the fragment
        int64_t start;  ///< position in the sound
        int64_t length;
        // The summary of a fragment has a fixed step. If the piece begins or ends inside a step, these
        // contain the peaks of its own part of that step, so that sound which was cut away doesn't show.
        std::shared_ptr<const QMSummary> head, tail;

        int64_t end() const { return start + length; }
        /// Returns the range of the fragment between head and tail.
        std::pair<int64_t, int64_t> wholeSteps() const;
        QMPeak peak(int channel, int64_t from, int64_t to) const;
    };
    using Pieces = std::vector<Piece>;

    QMSoundData(const QMSoundQuality &quality, Pieces pieces);
    Pieces::const_iterator pieceAt(int64_t position) const;
    /// Fills the silent parts of a range with zeros, and calls a function to read frames of a fragment for
    /// the others. Returns false if that function does.
    template <class Read>
    bool readPieces(void *to, int64_t position, int64_t frames, int64_t frameBytes, const Read &read) const;
    void copyTo(Pieces &pieces, int64_t from, int64_t to) const;
    void summariseEnds(Piece &piece) const;
    void summariseSamples(const std::vector<int64_t> &bounds, QMPeak *peaks) const;

    QMSoundQuality _quality;
    std::shared_ptr<const Pieces> _pieces; // sorted by position, without holes
};
