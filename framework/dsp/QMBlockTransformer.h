#pragma once

#include "framework/sources/QMFloatTransformer.h"

#include <vector>

/// The base of effects that need to see some time of the sound at once. Their transformData() changes blocks
/// that overlap by half, each of blockSize() frames, and the results are crossfaded, so that no step is
/// audible where blocks join.
///
/// Sound that an effect doesn't change comes out exactly as it went in, and the number of frames stays the
/// same, however many are pulled at a time. The sound is silent before its beginning and after its end.
class QMBlockTransformer : public QMFloatTransformer {
public:
    /// Returns the block size for a rate, so that blocks last about as long as those of size frames at 44.1
    /// and 48 kHz.
    static int sizeAt(double rate, int size);

    /// Returns the frames that are needed around a range so that all blocks overlapping it are full of sound.
    int64_t context(double rate) const override;
    bool setFormat(const platform::StreamDescription &format) override;
    void start() override;
    void jumpTo(int64_t position) override;
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    std::optional<platform::Error> error() const override;
    bool moreToCome() const override { return _waits; }

protected:
    /// The size of the blocks is a power of two (sizeAt).
    ///
    /// An effect that joins its blocks without crossfades, such as a filter, gives the number of frames that
    /// it changes in each, at most half: they begin after a quarter of the block, and continue where those of
    /// the last block ended. All other frames of a block are context.
    explicit QMBlockTransformer(int size, int changed = 0);

    /// Returns the size in frames, which is known when the effect has been started.
    int blockSize() const { return _size; }
    /// Returns the distance between the beginnings of two blocks.
    int step() const { return _step; }
    /// Return the part of the current block that contains sound, and not the silence around it.
    int soundStart() const;
    int soundEnd() const;
    /// Call this when the effect can't continue. The frames pulled so far remain without an end, and the
    /// caller gets the error.
    void fail(const platform::Error &error) { _error = error; }

    /// Returns the crossfade of the changes in a block. The fades of two overlapping blocks must add up to 1,
    /// together with what the effect itself does to the ends of a block.
    virtual std::vector<float> fade(int size) const;

private:
    void forget();
    bool fill();
    bool nextBlock();
    void join(int channel);

    const int _nominalSize, _nominalStep;
    int _size = 0;
    int _step = 0;
    int _lead = 0; ///< frames in a block before those that are ready after it
    std::vector<float> _fade;

    // Positions count frames from the place where the effect was started, or to which it jumped.
    int64_t _start = 0; ///< of the next block; the frames that are ready end at its lead
    int64_t _came = 0;
    int64_t _gone = 0;
    bool _ended = false; ///< the source has ended
    bool _waits = false; ///< the source has no frames at the moment
    std::optional<platform::Error> _error;

    platform::AudioBlock _sound;   ///< the original sound, for the next block
    platform::AudioBlock _block;   ///< the last block after the change, including the frames that are ready
    platform::AudioBlock _changes; ///< the changes to the part of the last block that overlaps the next one
};
