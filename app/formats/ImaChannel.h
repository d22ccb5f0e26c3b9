#pragma once

/// The state of a channel in IMA ADPCM. Codes of four bits lead from one sample to the next. The size of
/// their steps grows and shrinks with the sound.
struct ImaChannel {
    static constexpr int Steps = 89;

    int last = 0; ///< the previous sample
    int step = 0; ///< the step's number in the table

    /// Moves on to the next sample, in the way that most files use.
    void follow(int code);
    /// Does the same for files with packets of 64 samples, which round each part of a step separately.
    void followInParts(int code);
    /// Returns the code with which followInParts() comes closest to a sample.
    int codeFor(int sample) const;

private:
    int stepSize() const;
    void go(int code, int change);
};
