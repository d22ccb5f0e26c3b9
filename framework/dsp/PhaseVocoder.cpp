/*
 * Pieces of sound become spectra, their bins are turned to fit the piece before, and the results
 * go back to samples that are added to an OverlappedSound. For each batch, add runs three steps:
 * analyse in parallel, turn in sequence, and synthesise in parallel. Only the middle step needs
 * the finished result of the previous piece, and the last frame of a batch is kept for the next
 * one. Spectra, turns, levels, peaks and bands all count bins from _first, and only the transform
 * uses absolute bins.
 */
#include "framework/dsp/PhaseVocoder.h"

#include "framework/dsp/QMFFT.h"
#include "framework/dsp/WindowFunction.h"
#include "platform/events/Threads.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>
#include <numeric>

using Bin = std::complex<float>;

// The angle in radians by which phases return with each piece while the sound isn't stretched.
static constexpr float HomePerPiece = 0.2F;
static constexpr double CutSeconds = 0.0015; // duration of the fade before an onset
static constexpr float CutLevel = 0.02F;

// At 48 kHz the fade takes 72 frames: 72 or more before the onset the factor is 0.02, 36 before it
// is 0.51, and from the onset on it is 1. It never reaches 0, so the division by the summed fades
// still works where only pieces of the new onset have weight. Without an earlier onset, None is so
// far back that the factor is 1.
float StretchedPiece::levelAt(int64_t at, double rate) const {
    const float share = 1 + float(at - onsetBefore) / float(CutSeconds * rate);
    return CutLevel + (1 - CutLevel) * std::clamp(share, 0.0F, 1.0F);
}

/// The data of a piece during processing. Spectra contain only the bins in use.
struct PhaseVocoder::Frame {
    StretchedPiece piece;
    bool goesOn = false;           ///< the piece follows the previous one at a distance of one hop
    std::vector<Spectrum> spectra; ///< one for each channel
    std::vector<Spectrum> before;  ///< the same one hop earlier
    std::vector<Peak> peaks;
    // Factors of length 1, one for each bin and shared by all channels. They are empty only in a
    // frame that hasn't been processed, which marks the start of the sound.
    Spectrum turns;
    std::vector<float> fade;
    std::vector<std::vector<float>> samples;
};

// The transform and buffers of one share of the work, so that threads don't write to the same
// memory.
struct PhaseVocoder::Worker {
    explicit Worker(int size) :
        transform(std::bit_width(unsigned(size)) - 1),
        samples(size_t(size)),
        bins(size_t(transform.bins())) {}

    QMFFT transform;
    std::vector<float> samples;
    Spectrum bins;
};

/// Returns a factor that rises from 0 to 1 over a quarter of an octave around the limit.
static double fadeIn(double frequency, double limit) {
    if (limit <= 0)
        return 1;
    if (frequency <= 0)
        return 0;
    // At the limit itself the share is 0.5 and the factor 0.5. Two ranges that meet at a limit
    // therefore add up to 1 there and all through the fade.
    const double share = std::clamp(std::log2(frequency / limit) * 4 + 0.5, 0.0, 1.0);
    return std::pow(std::sin(share * std::numbers::pi / 2), 2);
}

PhaseVocoder::PhaseVocoder(double rate, int size, int channels, const Range &range) :
    _rate(rate), _size(size), _channels(channels), _window(blockWindow(WindowFunction::Hann, size)) {
    const double bin = rate / size;
    const auto level = [&](int i) { return float(fadeIn(i * bin, range.from) - fadeIn(i * bin, range.to)); };
    _first = 0;
    while (_first < size / 2 && level(_first) <= 0)
        _first++;
    for (_end = _first; _end <= size / 2 && level(_end) > 0; _end++)
        _levels.push_back(level(_end));
    // Below bin 4 a third of an octave is less than a bin, so the first band is wider. From _first
    // = 0 the bands end at 4, 5, 6, 8, 10 and so on.
    for (double end = std::max(_first, 4); int(end) < _end; end *= std::exp2(1.0 / 3))
        if (int(end) > _first)
            _bands.push_back(int(end) - _first);
    _bands.push_back(_end - _first);
    _frames.push_back(std::make_unique<Frame>());
}

PhaseVocoder::~PhaseVocoder() = default;

void PhaseVocoder::add(std::span<const StretchedPiece> pieces, const PulledSound &sound, OverlappedSound &to,
                       int threads) {
    while (_frames.size() <= pieces.size())
        _frames.push_back(std::make_unique<Frame>());
    // More shares than threads, because some threads may be delayed.
    const int shares = threads > 1 ? 4 * threads : 1;
    while (int(_workers.size()) < shares)
        _workers.push_back(std::make_unique<Worker>(_size));
    const int count = int(pieces.size());
    // Shares take pieces in turn: with 16 shares, the first takes pieces 1, 17 and 33. A function
    // may write only to its own frame and worker, because the previous frame may belong to another
    // thread.
    const auto forEach = [&](const auto &function) {
        const auto share = [&](int index) {
            for (int i = index + 1; i <= count; i += shares)
                function(*_frames[size_t(i)], *_frames[size_t(i) - 1], *_workers[size_t(index)]);
        };
        shares > 1 ? platform::parallel(shares, share) : share(0);
    };
    for (int i = 1; i <= count; i++) {
        Frame &frame = *_frames[size_t(i)];
        const Frame &last = *_frames[size_t(i) - 1];
        frame.piece = pieces[size_t(i) - 1];
        frame.goesOn = frame.piece.place == last.piece.place + hop();
    }
    forEach([&](Frame &frame, const Frame &, Worker &worker) { analyse(frame, sound, worker); });
    // This can't be parallel, because the turns of each piece build on those of the one before. It
    // must also be finished before synthesise, which reads the turns of both.
    for (int i = 1; i <= count; i++)
        turn(*_frames[size_t(i)], *_frames[size_t(i) - 1], sound);
    forEach([&](Frame &frame, const Frame &last, Worker &worker) { synthesise(frame, last, worker); });
    for (int i = 1; i <= count; i++) {
        const Frame &frame = *_frames[size_t(i)];
        to.add(frame.piece.time - _size / 2, frame.fade, frame.samples);
    }
    // The last frame moves to the front, where the next call finds it as the predecessor of its
    // first piece. Without pieces this changes nothing.
    std::swap(_frames.front(), _frames[size_t(count)]);
}

void PhaseVocoder::takeSpectrum(const PulledSound &sound, int channel, int64_t place, Worker &worker,
                                Spectrum &spectrum) const {
    const float *samples = sound.at(channel, place - _size / 2);
    for (size_t i = 0; i < _window.size(); i++)
        worker.samples[i] = _window[i] * samples[i];
    worker.transform.fft(worker.samples.data(), worker.bins.data());
    spectrum.assign(worker.bins.begin() + _first, worker.bins.begin() + _end);
}

static void addPowers(const std::vector<Bin> &spectrum, std::vector<float> &powers) {
    powers.resize(spectrum.size());
    for (size_t i = 0; i < spectrum.size(); i++)
        powers[i] += spectrum[i].real() * spectrum[i].real() + spectrum[i].imag() * spectrum[i].imag();
}

void PhaseVocoder::analyse(Frame &frame, const PulledSound &sound, Worker &worker) const {
    frame.spectra.resize(size_t(_channels));
    frame.before.resize(size_t(_channels));
    std::vector<float> powers;
    for (int channel = 0; channel < _channels; channel++) {
        Spectrum &spectrum = frame.spectra[size_t(channel)];
        takeSpectrum(sound, channel, frame.piece.place, worker, spectrum);
        // A piece that goes on takes over the previous turns and needs no correction of its gains,
        // so neither its peaks nor the earlier spectrum are used. They may still hold data of an
        // older piece.
        if (frame.goesOn)
            continue;
        addPowers(spectrum, powers);
        takeSpectrum(sound, channel, frame.piece.place - hop(), worker, frame.before[size_t(channel)]);
    }
    if (!frame.goesOn)
        frame.peaks = peaksOf(powers);
}

/// Returns the peaks: each has more power than the two bins on both sides, and its region ends at the weakest
/// bin before the next peak.
std::vector<PhaseVocoder::Peak> PhaseVocoder::peaksOf(const std::vector<float> &powers) const {
    const int count = int(powers.size());
    const auto power = [&](int bin) { return bin < 0 || bin >= count ? -1 : powers[size_t(bin)]; };
    std::vector<Peak> peaks;
    for (int i = 0; i < count; i++) {
        const float peak = power(i);
        // Of equal neighbours only the first is a peak, and bins outside count as -1, so silence
        // has one peak at bin 0. The powers 1, 5, 2, 1, 4 have peaks at 1 and 4, and the first
        // region ends at bin 3, which belongs to the second.
        if (peak <= power(i - 1) || peak < power(i + 1) || peak <= power(i - 2) || peak < power(i + 2))
            continue;
        if (!peaks.empty()) {
            const auto first = powers.begin() + peaks.back().bin;
            peaks.back().end = int(std::min_element(first, powers.begin() + i) - powers.begin());
        }
        peaks.push_back({i, count});
    }
    if (peaks.empty())
        peaks.push_back({0, count});
    return peaks;
}

// Multiplies complex numbers. The operator of the library takes much longer, because it handles infinite
// numbers.
static Bin turned(const Bin &a, const Bin &turn) {
    return {a.real() * turn.real() - a.imag() * turn.imag(), a.real() * turn.imag() + a.imag() * turn.real()};
}
// The angle is the difference of both phases, and the length is the product of both lengths, so
// strong bins weigh more when such numbers are summed.
static Bin turnBetween(const Bin &from, const Bin &to) { return turned(to, std::conj(from)); }

/// Returns a number scaled to length 1.
static Bin direction(const Bin &bin) {
    const float length = std::sqrt(std::norm(bin));
    return length > 1e-20F ? bin / length : Bin(1);
}

// If the piece goes on, the sound itself carries the phases on and the same turns stay right. The
// order matters: the onset overrides the turns of the peaks, and the reduction comes last, so the
// next piece builds on the reduced turns.
void PhaseVocoder::turn(Frame &frame, const Frame &last, const PulledSound &sound) {
    if (last.turns.empty())
        frame.turns.assign(_levels.size(), 1);
    else if (frame.goesOn)
        frame.turns = last.turns;
    else
        turnPeaks(frame, last);
    keepOnset(frame, sound);
    if (frame.piece.isEven)
        reducePhaseChanges(frame);
}

void PhaseVocoder::turnPeaks(Frame &frame, const Frame &last) const {
    frame.turns.resize(_levels.size());
    int first = 0;
    for (const Peak &peak : frame.peaks) {
        Bin sum = 0;
        for (int channel = 0; channel < _channels; channel++) {
            const Spectrum &then = last.spectra[size_t(channel)], &before = frame.before[size_t(channel)];
            for (int i = std::max(peak.bin - 1, 0); i <= std::min(peak.bin + 1, int(then.size()) - 1); i++)
                sum += turnBetween(before[size_t(i)], then[size_t(i)]);
        }
        // The previous piece ended up with its own phase plus its turn, and the sound a hop before
        // this piece should have had the same phase. If the last turn is 0.5, the phase then 1.0
        // and the phase before 0.3, the new turn is 0.5 + 0.7 = 1.2. Scaling to length 1 keeps the
        // volume unchanged.
        const Bin turn = direction(turned(last.turns[size_t(peak.bin)], direction(sum)));
        std::fill(frame.turns.begin() + first, frame.turns.begin() + peak.end, turn);
        first = peak.end;
    }
}

std::vector<float> PhaseVocoder::powersAt(int64_t place, const PulledSound &sound) {
    std::vector<float> powers;
    Spectrum spectrum;
    for (int channel = 0; channel < _channels; channel++) {
        takeSpectrum(sound, channel, place, *_workers.front(), spectrum);
        addPowers(spectrum, powers);
    }
    return powers;
}

void PhaseVocoder::keepOnset(Frame &frame, const PulledSound &sound) {
    const StretchedPiece &piece = frame.piece;
    // The piece ends before the onset, so its phases still have to continue the sound before.
    if (piece.onset == StretchedPiece::None || piece.time < piece.onsetTime - _size / 2)
        return;
    if (piece.onset != _onset) {
        // The first block ends exactly at the onset, and the second begins a quarter of a block
        // before it. A bin begins there if the power of it and its two neighbours on each side
        // more than doubles. This is computed once for each onset, as several pieces cover it.
        const std::vector<float> before = powersAt(piece.onset - _size / 2, sound),
                                 after = powersAt(piece.onset + _size / 4, sound);
        const int count = int(before.size());
        _begins.assign(before.size(), false);
        for (int i = 0; i < count; i++) {
            const int first = std::max(i - 2, 0), end = std::min(i + 3, count);
            _begins[size_t(i)] = std::accumulate(after.begin() + first, after.begin() + end, 0.0F) >
                                 2 * std::accumulate(before.begin() + first, before.begin() + end, 0.0F);
        }
        _onset = piece.onset;
    }
    for (size_t i = 0; i < frame.turns.size(); i++)
        if (_begins[i])
            frame.turns[i] = 1;
}

/// Reduces the phase changes while the sound isn't stretched, so slowly that it is inaudible. After some time
/// the samples equal the original ones.
void PhaseVocoder::reducePhaseChanges(Frame &frame) const {
    for (Bin &turn : frame.turns) {
        const float angle = std::arg(turn);
        // An angle of 0.5 becomes 0.3, 0.1 and then exactly 0. Even the greatest angle, pi, is
        // gone after 16 pieces.
        turn = std::polar(1.0F, angle - std::clamp(angle, -HomePerPiece, HomePerPiece));
    }
}

/// Returns how well some bins of a frame continue those of the last one: 1 for exactly.
float PhaseVocoder::fit(const Frame &frame, const Frame &last, int first, int end) const {
    float alike = 0, powerThen = 0, powerBefore = 0;
    for (int channel = 0; channel < _channels; channel++)
        for (size_t i = size_t(first); i < size_t(end); i++) {
            const Bin &then = last.spectra[size_t(channel)][i], &before = frame.before[size_t(channel)][i];
            alike += turnBetween(turned(before, frame.turns[i]), turned(then, last.turns[i])).real();
            powerThen += std::norm(then);
            powerBefore += std::norm(before);
        }
    // The small addend avoids a division by 0 in silence, and opposite phases count as 0, like
    // unrelated ones.
    return std::clamp(alike / std::sqrt(powerThen * powerBefore + 1e-30F), 0.0F, 1.0F);
}

/// Returns gains that compensate for noise, which becomes quieter where pieces overlap because it doesn't
/// continue from one to the next.
std::vector<float> PhaseVocoder::gains(const Frame &frame, const Frame &last) const {
    std::vector<float> gains = _levels;
    const StretchedPiece &piece = frame.piece;
    // No correction is made if the piece continues exactly, has no predecessor, or overlaps an
    // onset, where a poor fit is no sign of noise.
    if (frame.goesOn || last.turns.empty() || std::abs(piece.time - piece.onsetTime) < _size / 2 ||
        std::abs(piece.time - piece.onsetBefore) < _size / 2)
        return gains;
    int first = 0;
    for (const int end : _bands) {
        const float fit = this->fit(frame, last, first, end);
        // These are the correlations of a piece's fade with itself, and with the fades one and two hops away.
        const float power = 0.4861F + 0.4721F * fit + 0.0418F * fit * fit;
        // A fit of 1 gives the power 1 and leaves the gain as it is. A fit of 0 gives 0.4861,
        // which raises the gain by a factor of 1.43.
        for (int i = first; i < end; i++)
            gains[size_t(i)] /= std::sqrt(power);
        first = end;
    }
    return gains;
}

void PhaseVocoder::synthesise(Frame &frame, const Frame &last, Worker &worker) const {
    const StretchedPiece &piece = frame.piece;
    frame.fade.resize(_window.size());
    for (size_t i = 0; i < _window.size(); i++)
        frame.fade[i] = _window[i] * piece.levelAt(piece.time - _size / 2 + int64_t(i), _rate);
    const std::vector<float> gains = this->gains(frame, last);
    frame.samples.resize(size_t(_channels));
    for (int channel = 0; channel < _channels; channel++) {
        // The bins outside the range must be 0, and the worker still holds those of its last
        // transform.
        std::ranges::fill(worker.bins, Bin());
        for (size_t i = 0; i < gains.size(); i++) {
            worker.bins[i + size_t(_first)] =
                gains[i] * turned(frame.spectra[size_t(channel)][i], frame.turns[i]);
        }
        worker.transform.ifft(worker.bins.data(), worker.samples.data());
        std::vector<float> &samples = frame.samples[size_t(channel)];
        samples.resize(_window.size());
        for (size_t i = 0; i < samples.size(); i++)
            samples[i] = frame.fade[i] * worker.samples[i];
    }
    // The fade now holds the window twice and the level once, just like the samples, so dividing
    // the sums restores the volume. The gains are left out, or the division would undo them.
    for (size_t i = 0; i < _window.size(); i++)
        frame.fade[i] *= _window[i]; // the sound was multiplied by this window before
}
