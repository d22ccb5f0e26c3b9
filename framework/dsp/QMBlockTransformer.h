#pragma once

#include "framework/sources/QMFloatTransformer.h"

#include <vector>

/// The base of effects that need to see some time of the sound at once. Their transformData() changes blocks
/// that overlap by half, each as long as blockSize(), and the sound fades over from each to the next, so that
/// no step is left where they join.
///
/// What an effect leaves alone comes out exactly as it came in, and as many frames come out as went in,
/// whatever their number at a time. Before its beginning and behind its end the sound is silent.
class QMBlockTransformer : public QMFloatTransformer {
public:
    /// Blocks that have that size at 44.1 and 48 kHz, at another rate: they last about as long there.
    static int sizeAt(double rate, int size);

    /// So that all blocks with a part in the range are full of sound.
    int64_t context(double rate) const override;
    bool setFormat(const platform::StreamDescription &format) override;
    void start() override;
    void jumpTo(int64_t position) override;
    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override;
    std::optional<platform::Error> error() const override;
    bool moreToCome() const override { return _waits; }

protected:
    /// Blocks of so many frames, a power of two (sizeAt).
    ///
    /// An effect that joins its blocks without fades, such as a filter, says how many frames it changes of
    /// each, at most half: they begin behind a quarter of the block, and go on where those of the last ended.
    /// All others are context.
    explicit QMBlockTransformer(int size, int changed = 0);

    /// Frames; known when the effect is started.
    int blockSize() const { return _size; }
    /// From one block to the next.
    int step() const { return _step; }
    /// Where in the block at hand there is sound, and not the silence around it.
    int soundStart() const;
    int soundEnd() const;
    /// For an effect that can't go on. What was pulled so far stays without its end, and whoever keeps it is
    /// told why.
    void fail(const platform::Error &error) { _error = error; }

    /// How the changes of a block rise and fall. Those of two that overlap add up to 1, together with what
    /// the effect does to the ends of a block by itself.
    virtual std::vector<float> fade(int size) const;

private:
    void forget();
    bool fill();
    bool nextBlock();
    void join(int channel);

    const int _nominalSize, _nominalStep;
    int _size = 0;
    int _step = 0;
    int _lead = 0; ///< frames of a block before those that are ready after it
    std::vector<float> _fade;

    // Positions count frames from where the effect was started or sent to.
    int64_t _start = 0; ///< of the next block; what is ready ends at its lead
    int64_t _came = 0;
    int64_t _gone = 0;
    bool _ended = false; ///< the source
    bool _waits = false; ///< for a source that has nothing at the moment
    std::optional<platform::Error> _error;

    platform::AudioBlock _sound;   ///< as it came, for the next block
    platform::AudioBlock _block;   ///< the last one, changed, with what is ready
    platform::AudioBlock _changes; ///< of the last block, to what is in the first half of the next one
};
