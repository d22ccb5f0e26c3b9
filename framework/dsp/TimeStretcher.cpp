#include "framework/dsp/TimeStretcher.h"

#include "framework/dsp/QMBlockTransformer.h"
#include "framework/dsp/WindowFunction.h"
#include "platform/events/Threads.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <functional>
#include <limits>
#include <numeric>
#include <utility>

// These sizes are in frames at 44.1 and 48 kHz.
static constexpr int LowSize = 4096, HighSize = 2048, QuickSize = 512; // QuickSize is a third of a piece

// The frequency in hertz below which blocks are longer, because tones are closer together there.
static constexpr double Crossover = 2000;
static constexpr double Compared = 0.03; // the length in seconds of the parts that are compared
// The least fit for quality Best: if no place reaches it, the even place is used.
static constexpr float LeastFit = 0.85F;
static constexpr int PiecesAhead = 32; // for each thread, if there are several
static constexpr double Infinite = std::numeric_limits<double>::infinity();

static int hopFor(double rate, TimeStretcher::Quality quality) {
    return quality == TimeStretcher::Quality::Best ? QMBlockTransformer::sizeAt(rate, HighSize) / 4
                                                   : QMBlockTransformer::sizeAt(rate, QuickSize) * 3 / 2;
}

TimeStretcher::TimeStretcher(double rate, int channels, Quality quality, double stretch,
                             PulledSound::Source source, int threads) :
    _rate(rate),
    _quality(quality),
    _threads(threads),
    _hop(hopFor(rate, quality)),
    _sound(channels, QMBlockTransformer::sizeAt(rate, 4 * LowSize), std::move(source)),
    _onsets(rate),
    _map(rate, std::clamp(stretch, Least, Most)),
    _fade(blockWindow(WindowFunction::Hann, 2 * _hop)),
    _low(rate, QMBlockTransformer::sizeAt(rate, LowSize), channels, {0, Crossover}),
    _high(rate, QMBlockTransformer::sizeAt(rate, HighSize), channels, {Crossover, Infinite}),
    _made(quality == Quality::Best ? 2 : 1, OverlappedSound(channels)) {}

void TimeStretcher::setStretch(double stretch) {
    _map.setStretch(std::clamp(stretch, Least, Most), double(_time));
}

int64_t TimeStretcher::process(const platform::AudioBuffers &to, int64_t frames) {
    int64_t done = 0;
    while (done < frames) {
        const int64_t end = _endKnown ? std::llround(_map.timeOf(double(_sound.length()))) : INT64_MAX;
        const int64_t count = std::min({frames - done, _ready - _taken, end - _taken});
        if (_taken >= end)
            break;
        if (count <= 0) {
            makeNext();
            continue;
        }
        const platform::AudioBuffers rest = to.after(done * int64_t(sizeof(float)));
        rest.silence(0, count * int64_t(sizeof(float)));
        for (OverlappedSound &made : _made)
            made.take(rest, count);
        done += count;
        _taken += count;
    }
    return done;
}

int64_t TimeStretcher::place() const {
    return std::max<int64_t>(
        std::llround(_map.last().place + (double(_taken) - _map.last().time) / _map.stretch()), 0);
}

/// With several threads, one of them already searches for the following pieces.
void TimeStretcher::makeNext() {
    const Pieces pieces = _next.empty() ? nextPieces() : std::exchange(_next, {});
    _sound.forgetBefore(pieces.front().place);
    if (_threads > 1) {
        // No place is more than half a second from the even one.
        const double frames = double(_hop) * PiecesAhead * _threads;
        const double even = double(pieces.back().place) + frames / _map.stretch() + 0.5 * _rate;
        _sound.pullTo(int64_t(even + TimeMap::SecondsAhead * _rate) + _onsets.framesAhead());
        platform::parallel(2, [&](int job) { job == 0 ? make(pieces) : void(_next = nextPieces()); });
    } else {
        make(pieces);
    }
    _ready = pieces.back().time + _hop - (_quality == Quality::Best ? 4 * _hop : _hop);
}

/// Returns an even number of pieces, because pieces below the crossover are twice as long.
TimeStretcher::Pieces TimeStretcher::nextPieces() {
    Pieces pieces(_threads > 1 ? size_t(PiecesAhead * _threads) : 2);
    std::ranges::generate(pieces, [this] { return nextPiece(); });
    return pieces;
}

void TimeStretcher::make(const Pieces &pieces) {
    if (_quality == Quality::Quick)
        return makeQuickly(pieces);
    Pieces longer;
    for (size_t i = 0; i < pieces.size(); i += 2)
        longer.push_back(pieces[i]);
    _low.add(longer, _sound, _made[0], _threads);
    _high.add(pieces, _sound, _made[1], _threads);
}

/// Makes the sound around a place available, and finds the onsets that matter there.
void TimeStretcher::hear(int64_t place) {
    const int64_t known = place + std::llround(TimeMap::SecondsAhead * _rate);
    _sound.pullTo(known + _onsets.framesAhead());
    for (const int64_t onset : _onsets.findTo(known, _sound))
        if (!_sound.hasEnded() || onset < _sound.length())
            _map.addOnset(onset);
    if (_sound.hasEnded() && known >= _sound.length() && !_endKnown) {
        _map.setEnd(_sound.length());
        _endKnown = true;
    }
}

StretchedPiece TimeStretcher::nextPiece() {
    _map.moveTo(double(_time));
    hear(std::llround(_map.placeAt(double(_time)).place));
    _map.moveTo(double(_time));
    const TimeMap::Place even = _map.placeAt(double(_time));

    StretchedPiece piece = {.time = _time, .isEven = _map.stretch() == 1};
    piece.place = placeFor(even);
    const TimeMap::Mark &last = _map.last();
    const bool within = even.near == TimeMap::Near::LastOnset;
    if (last.isOnset && !within)
        piece.onsetBefore = std::llround(last.time);
    if (const TimeMap::Mark *onset = within ? &last : _map.next(); onset && onset->isOnset) {
        piece.onset = std::llround(onset->place);
        piece.onsetTime = std::llround(_map.timeOf(onset->place));
    }
    _time += _hop;
    _place = piece.place;
    return piece;
}

namespace {

/// Samples of all channels, each of which is the mean of several original ones.
class Excerpt {
public:
    Excerpt(const PulledSound &sound, int64_t first, int64_t count, int mean = 1) {
        for (int channel = 0; channel < sound.channels(); channel++) {
            std::vector<float> samples(size_t(count / mean));
            const float *from = sound.at(channel, first);
            for (float &sample : samples)
                for (int i = 0; i < mean; i++)
                    sample += *from++;
            _channels.push_back(std::move(samples));
        }
    }

    /// Returns the position in this excerpt where the other one fits best, and how well: 1 for identical
    /// sound.
    std::pair<int64_t, float> find(const Excerpt &other) const;

private:
    std::vector<std::vector<float>> _channels;
};

} // namespace

/// Uses several sums, so that the compiler can vectorize the loop.
static float product(const float *a, const float *b, size_t count) {
    constexpr size_t Lanes = 16;
    std::array<float, Lanes> sums = {};
    size_t i = 0;
    for (; i + Lanes <= count; i += Lanes)
        for (size_t lane = 0; lane < Lanes; lane++)
            sums[lane] += a[i + lane] * b[i + lane];
    for (; i < count; i++)
        sums[0] += a[i] * b[i];
    return std::accumulate(sums.begin(), sums.end(), 0.0F);
}

std::pair<int64_t, float> Excerpt::find(const Excerpt &other) const {
    const size_t count = other._channels.front().size(), places = _channels.front().size() - count + 1;
    std::vector<float> products(places);
    std::vector<double> energies(places);
    double energy = 0;
    for (size_t channel = 0; channel < _channels.size(); channel++) {
        const float *samples = _channels[channel].data(), *wanted = other._channels[channel].data();
        energy += product(wanted, wanted, count);
        double here = product(samples, samples, count);
        for (size_t i = 0; i < places; i++) {
            products[i] += product(samples + i, wanted, count);
            energies[i] += here;
            if (i + 1 < places)
                here += double(samples[i + count]) * samples[i + count] - double(samples[i]) * samples[i];
        }
    }
    std::pair<int64_t, float> best = {int64_t(places) / 2, 0};
    for (size_t i = 0; i < places; i++) {
        const float fit = products[i] / float(std::sqrt(std::max(energies[i], 0.0) * energy) + 1e-12);
        if (fit > best.second)
            best = {int64_t(i), fit};
    }
    return best;
}

/// Continues the original sound as long as possible. When it is too far from the even place, returns the best
/// matching place near that.
int64_t TimeStretcher::placeFor(const TimeMap::Place &even) const {
    const int64_t place = std::llround(even.place), next = _place + _hop;
    const bool best = _quality == Quality::Best;
    const int64_t reach = std::llround((best ? 0.006 : 0.009) * _rate);
    if (_place == StretchedPiece::None || even.near != TimeMap::Near::None)
        return place;
    if (std::abs(next - place) <= reach)
        return next;
    constexpr int Mean = 8;
    const int64_t compared = std::llround(Compared * _rate), half = compared / 2;
    const int64_t roughly = Excerpt(_sound, place - reach - half, 2 * reach + compared, Mean)
                                .find(Excerpt(_sound, next - half, compared, Mean))
                                .first;
    const int64_t first = place - reach + Mean * roughly - Mean;
    const auto [exactly, alike] =
        Excerpt(_sound, first - half, compared + 2 * Mean).find(Excerpt(_sound, next - half, compared));
    return best && alike < LeastFit ? place : first + exactly;
}

void TimeStretcher::makeQuickly(const Pieces &pieces) {
    std::vector<std::vector<float>> samples(size_t(_sound.channels()), std::vector<float>(_fade.size()));
    std::vector<float> fade(_fade.size());
    for (const StretchedPiece &piece : pieces) {
        for (size_t i = 0; i < fade.size(); i++)
            fade[i] = _fade[i] * piece.levelAt(piece.time - _hop + int64_t(i), _rate);
        for (int channel = 0; channel < _sound.channels(); channel++)
            std::transform(fade.begin(), fade.end(), _sound.at(channel, piece.place - _hop),
                           samples[size_t(channel)].begin(), std::multiplies());
        _made.front().add(piece.time - _hop, fade, samples);
    }
}
