#pragma once

/// A channel of ADPCM by the IMA: codes of four bits lead from sample to sample, in steps that grow and
/// shrink with the sound.
struct ImaChannel {
    static constexpr int Steps = 89;

    int last = 0; ///< the sample before
    int step = 0; ///< its number in the table

    /// Goes on to the next sample, as most files mean it.
    void follow(int code);
    /// The same for files with packets of 64 samples, which round each part of a step.
    void followInParts(int code);
    /// Returns the code with which followInParts comes nearest to a sample.
    int codeFor(int sample) const;

private:
    int stepSize() const;
    void go(int code, int change);
};
