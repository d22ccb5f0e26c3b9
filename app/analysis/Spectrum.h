#pragma once

#include "framework/dsp/WindowFunction.h"
#include "framework/model/QMSoundData.h"
#include "framework/model/QMSoundSelection.h"

#include <QByteArray>
#include <complex>
#include <optional>
#include <vector>

class QMProcessing;

/// A steady tone in a spectrum.
struct Tone {
    double frequency; ///< Hz
    double amplitude; ///< 1 is full scale
};

/// The frequencies in a range of sound. Bins are numbered from 0 Hz to half the sample rate.
struct Spectrum {
    std::vector<std::complex<float>> bins; ///< not corrected for the window function
    double rate = 44100;
    WindowFunction window = WindowFunction::None;
    bool isMean = false; ///< the mean of several blocks, which has no phases

    int64_t size() const { return 2 * (int64_t(bins.size()) - 1); } ///< the samples of a block
    double binWidth() const { return rate / double(size()); }       ///< in Hz

    /// Returns the amplitude of a tone at a bin, corrected for the window function.
    double amplitude(int64_t bin) const;
    /// Returns the strongest peak within `reach` bins, measured exactly between the bins. If there is none,
    /// or `snaps` is false, returns the values of the bin itself.
    Tone toneAt(int64_t bin, int64_t reach, bool snaps) const;

    /// Returns a table for spreadsheets, with a line for each bin and tabs between the columns.
    QByteArray text() const;

private:
    bool isPeak(int64_t bin) const;
};

/// The user's choices in the dialog.
struct SpectrumChoice {
    enum Location { WholeSelection = 0, Start = 1, End = 2 };

    int64_t size = 8192; ///< the samples of a block, a power of two
    WindowFunction window = WindowFunction::None;
    int location = Start;
};

/// Returns the spectrum of one block at an end of the selection, or the mean of all blocks in the selection
/// or, without one, in the whole sound. The sound must be at least as long as a block. Returns nullopt if the
/// task was cancelled. Throws a QMStorageError if reading fails.
std::optional<Spectrum> spectrumOf(const QMSoundData &data, const QMSoundSelection &selection,
                                   const SpectrumChoice &choice, QMProcessing &task);
