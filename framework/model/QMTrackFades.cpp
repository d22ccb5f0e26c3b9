#include "framework/model/QMTrackFades.h"

#include "framework/model/QMSoundMixing.h"

#include <algorithm>

namespace {

/// One side of an edit. Positions count from the first new frame.
struct Seam {
    int64_t place;
    int64_t half;  ///< frames that fade over on each side
    bool joins;    ///< something lies on the other side
    int64_t alone; ///< frames that fade where nothing does

    /// From 0 to 1 across the seam.
    double across(int64_t frame) const {
        if (half == 0)
            return frame >= place ? 1 : 0;
        return std::clamp(double(frame - place + half) / double(2 * half), 0.0, 1.0);
    }
    /// From 0 at the place to 1 away from it.
    double away(int64_t frame) const {
        const int64_t distance = std::abs(frame - place);
        return joins || distance >= alone ? 1 : double(distance) / double(alone);
    }
};

class Fades {
public:
    Fades(const QMTrackContent &track, const QMSoundSelection &range, const QMTrackPiece &piece,
          int64_t extra) :
        _track(track),
        _range(range),
        _piece(piece),
        _before(clipAt(range.start())),
        _after(clipAt(range.end())),
        _length(piece.length()) {
        // Nor does a fade go beyond the first and the last clip of the piece.
        const int64_t first = piece.gaps.empty() ? extra : piece.gaps.front().position;
        const int64_t last = piece.gaps.empty() ? extra : _length - piece.gaps.back().end();
        const int64_t reach =
            std::min({extra, range.start() - _before.start, _before.end - range.start(), first});
        const int64_t reachBack =
            std::min({extra, _after.end - range.end(), range.end() - _after.start, last});
        _left = {0, _length > 0 && !piece.clipStart ? std::min(reach, piece.before) : reach,
                 range.start() > _before.start, 0};
        _right = {_length, _length > 0 && !piece.clipEnd ? std::min(reachBack, piece.after) : reachBack,
                  range.end() < _after.end, 0};
        if (_left.joins && _right.joins && _length < _left.half + _right.half)
            _left.half = _right.half = std::min(_left.half, _right.half);
        // What lies on one side alone can't go on behind the new frames.
        if (!_right.joins)
            _left.half = std::min(_left.half, _length);
        if (!_left.joins)
            _right.half = std::min(_right.half, _length);

        // A sound that was cut and has nothing before or behind it would click.
        const int64_t rest = _length + (_left.joins ? range.start() - _before.start : 0) +
                             (_right.joins ? _after.end - range.end() : 0);
        const bool cutStart = _length > 0 ? !piece.clipStart : _right.joins;
        const bool cutEnd = _length > 0 ? !piece.clipEnd : _left.joins;
        _left.alone = !_left.joins && cutStart ? std::min({extra, rest / 2, first}) : 0;
        _right.alone = !_right.joins && cutEnd ? std::min({extra, rest / 2, last}) : 0;
    }

    std::vector<QMTrackFade> all() const {
        const Stretch left = _left.joins ? Stretch{-_left.half, _left.half} : Stretch{0, _left.alone};
        const Stretch right = _right.joins ? Stretch{_length - _right.half, _length + _right.half}
                                           : Stretch{_length - _right.alone, _length};
        if (left.from < left.to && right.from < right.to && right.from < left.to)
            return fades({{std::min(left.from, right.from), std::max(left.to, right.to)}});
        return fades({left, right});
    }

private:
    struct Stretch {
        int64_t from, to;
    };

    std::vector<QMTrackFade> fades(std::initializer_list<Stretch> stretches) const {
        std::vector<QMTrackFade> fades;
        for (const auto &[from, to] : stretches)
            if (from < to)
                fades.push_back({from, mix(from, to)});
        return fades;
    }

    /// The clip that an end of the range cuts.
    QMClip clipAt(int64_t position) const {
        if (_track.posInGap(position))
            return {position, position, 0};
        return {_track.clipStart(position), _track.clipEnd(position), 0};
    }

    /// What was there, as it goes on from a place in its clip.
    QMSoundData old(const QMClip &clip, int64_t position, int64_t frames) const {
        const QMSoundQuality &quality = _track.data.quality();
        const int64_t start = std::clamp(position, clip.start, clip.end);
        const int64_t end = std::clamp(position + frames, start, clip.end);
        const QMSoundData part = QMSoundData::silence(quality, std::min(start - position, frames))
                                     .joined(_track.data.part(start, end));
        const QMSoundData whole = part.joined(QMSoundData::silence(quality, frames - part.length()));
        return _piece.data.quality() == quality ? whole : takeChannels(whole, _range.mask()).value();
    }

    QMSoundData mix(int64_t from, int64_t to) const {
        const int64_t frames = to - from;
        const QMSoundData fresh =
            QMSoundData::silence(_piece.data.quality(), std::clamp<int64_t>(-from - _piece.before, 0, frames))
                .joined(_piece.data.part(std::max<int64_t>(_piece.before + from, 0),
                                         std::max<int64_t>(_piece.before + to, 0)));
        return mixSounds(
            {{old(_before, _range.start() + from, frames),
              [=, this](int64_t i) { return _left.joins ? gain(from + i, 1 - _left.across(from + i)) : 0; }},
             {fresh,
              [=, this](int64_t i) {
                  const bool starts = _piece.clipStart && from + i >= 0;
                  const double in = _piece.clipStart ? double(starts) : _left.across(from + i);
                  const double out = _piece.clipEnd ? double(from + i >= _length) : _right.across(from + i);
                  return _length > 0 ? gain(from + i, std::max(in - out, 0.0)) : 0;
              }},
             {old(_after, _range.end() + from - _length, frames),
              [=, this](int64_t i) { return _right.joins ? gain(from + i, _right.across(from + i)) : 0; }}},
            frames);
    }

    double gain(int64_t frame, double gain) const { return gain * _left.away(frame) * _right.away(frame); }

    const QMTrackContent &_track;
    const QMSoundSelection &_range;
    const QMTrackPiece &_piece;
    const QMClip _before, _after;
    const int64_t _length;
    Seam _left, _right;
};

} // namespace

std::vector<QMTrackFade> fadesAround(const QMTrackContent &track, const QMSoundSelection &range,
                                     const QMTrackPiece &piece, int64_t extra) {
    if (extra == 0)
        return {};
    return Fades(track, range, piece, extra).all();
}
