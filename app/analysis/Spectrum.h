#pragma once

#include "framework/dsp/WindowFunction.h"
#include "framework/model/QMSoundData.h"
#include "framework/model/QMSoundSelection.h"

#include <QByteArray>
#include <complex>
#include <optional>
#include <vector>

class QMProcessing;

/// A steady tone that was found in a spectrum.
struct Tone {
    double frequency; ///< Hz
    double amplitude; ///< 1 is full scale
};

/// Which frequencies are in a stretch of sound. Bins are numbered from 0 Hz to half the sample rate.
struct Spectrum {
    std::vector<std::complex<float>> bins; ///< as the window left them
    double rate = 44100;
    WindowFunction window = WindowFunction::None;
    bool isMean = false; ///< of several blocks: it has no phases

    int64_t size() const { return 2 * (int64_t(bins.size()) - 1); } ///< samples of a block
    double binWidth() const { return rate / double(size()); }       ///< Hz

    /// Of a tone at that bin; what the window took is given back.
    double amplitude(int64_t bin) const;
    /// The strongest peak within reach of a bin, measured between the bins. Where there is none, or it isn't
    /// wanted, the bin itself.
    Tone toneAt(int64_t bin, int64_t reach, bool snaps) const;

    /// A line for each bin, with tabs, for spreadsheets.
    QByteArray text() const;

private:
    bool isPeak(int64_t bin) const;
};

/// What the user chose in the dialog.
struct SpectrumChoice {
    enum Location { WholeSelection = 0, Start = 1, End = 2 };

    int64_t size = 8192; ///< samples of a block: a power of two
    WindowFunction window = WindowFunction::None;
    int location = Start;
};

/// Of one block at an end of the selection, or the mean of all blocks in it. Without a selection of the whole
/// sound, which has a block at least. None: the task was cancelled. Throws a QMStorageError.
std::optional<Spectrum> spectrumOf(const QMSoundData &data, const QMSoundSelection &selection,
                                   const SpectrumChoice &choice, QMProcessing &task);
