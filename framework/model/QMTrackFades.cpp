#include "framework/model/QMTrackFades.h"

#include "framework/model/QMSoundMixing.h"

#include <algorithm>

namespace {

/// One end of an edit. Positions count from the first new frame.
struct Seam {
    int64_t place;
    int64_t before = 0, behind = 0; ///< frames on both sides of the place that are crossfaded
    bool joins = false;             ///< there is sound on the other side
    bool rests = false;             ///< that sound has its own silent end there, which stays unchanged
    bool pauses = false;            ///< that sound pauses there, and isn't heard beyond the place
    int64_t alone = 0;              ///< frames that are faded if there is no sound to crossfade with

    /// Returns a value that rises from 0 to 1 across the seam.
    double across(int64_t frame) const {
        if (before + behind == 0)
            return frame >= place ? 1 : 0;
        return std::clamp(double(frame - place + before) / double(before + behind), 0.0, 1.0);
    }
    /// Returns a value that rises from 0 at the place to 1 on both sides.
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
        _length(piece.length()),
        _left{.place = 0, .joins = range.start() > _before.start},
        _right{.place = _length, .joins = range.end() < _after.end} {
        // Fades leave most of a short piece alone, and don't extend beyond its first or last clip.
        const int64_t most = _length > 0 ? std::min(extra, _length / 4) : extra;
        const int64_t first = piece.gaps.empty() ? most : std::min(most, piece.gaps.front().position);
        const int64_t last = piece.gaps.empty() ? most : std::min(most, _length - piece.gaps.back().end());
        if (_length > 0)
            fadeIntoPiece(extra, first, last);
        else if (_left.joins && _right.joins)
            fadeOverCut(extra);
        _left.rests = goesOn() == 0 && _left.joins && isQuietAt(track.data, range.start() - 1) &&
                      !isSame(old(_before, range.start() - piece.before, piece.before), 0);
        _right.rests = cameBefore() == 0 && _right.joins && isQuietAt(track.data, range.end()) &&
                       !isSame(old(_after, range.end(), piece.after), piece.data.length() - piece.after);

        // A sound that was cut, and has nothing before or behind it, would click, unless it was cut in a
        // pause.
        const int64_t rest = _length + (_left.joins ? range.start() - _before.start : 0) +
                             (_right.joins ? _after.end - range.end() : 0);
        const bool cutStart =
            _length > 0 ? !piece.clipStart : _right.joins && !pausesBefore(track.data, range.end());
        const bool cutEnd =
            _length > 0 ? !piece.clipEnd : _left.joins && !pausesBehind(track.data, range.start());
        _left.alone = !_left.joins && cutStart ? std::min(rest / 2, first) : 0;
        _right.alone = !_right.joins && cutEnd ? std::min(rest / 2, last) : 0;
    }

    std::vector<QMTrackFade> all() const {
        const Stretch left = _left.joins ? Stretch{-_left.before, _left.behind} : Stretch{0, _left.alone};
        const Stretch right = _right.joins ? Stretch{_length - _right.before, _length + _right.behind}
                                           : Stretch{_length - _right.alone, _length};
        if (left.from < left.to && right.from < right.to && right.from < left.to)
            return fades({{std::min(left.from, right.from), std::max(left.to, right.to)}});
        return fades({left, right});
    }

private:
    struct Stretch {
        int64_t from, to;
    };

    /// Return how many frames of the old sound follow the start of the range in its clip, and how many
    /// precede its end.
    int64_t goesOn() const { return _before.end - _range.start(); }
    int64_t cameBefore() const { return _range.end() - _after.start; }

    /// Returns whether the piece continues with the old sound from a position on, as a loop does.
    bool isSame(const QMSoundData &old, int64_t position) const {
        const QMSoundData other = _piece.data.part(position, position + old.length());
        const auto by = [](double gain) { return [=](int64_t) { return gain; }; };
        return old.length() > 0 &&
               loudest(mixSounds({{old, by(1)}, {other, by(-1)}}, old.length())) < 0.1F * loudest(old);
    }

    /// Does nothing where both sounds have natural ends, or where the piece has no frames for a fade.
    void fadeIntoPiece(int64_t extra, int64_t first, int64_t last) {
        const int64_t before = std::min(extra, _range.start() - _before.start),
                      behind = std::min(extra, _after.end - _range.end());
        if (_left.joins && (_piece.clipStart ? goesOn() : _piece.before) > 0) {
            _left.before = std::min(before, _piece.before);
            _left.behind = std::min(first, goesOn());
            if (_piece.clipStart) // The crossfade is short, because a drum hit needs its attack.
                fitToEnd(old(_before, _range.start() - _left.behind, _left.behind), 0, _left.behind, 0.25,
                         _left.before, before);
        }
        if (_right.joins && (_piece.clipEnd ? cameBefore() : _piece.after) > 0) {
            _right.before = std::min(last, cameBefore());
            _right.behind = std::min(behind, _piece.after);
            if (_piece.clipEnd)
                fitToEnd(old(_after, _range.end() - _right.before, _right.before), _length - _right.before,
                         _right.before, 1, _right.behind, behind);
        }
    }

    /// Fits a crossfade to a natural end of the piece, under which the old sound goes on. The softer that is,
    /// compared with the piece at this position, the quicker it can give way.
    void fitToEnd(const QMSoundData &old, int64_t position, int64_t &inside, double longest, int64_t &outside,
                  int64_t mostOutside) const {
        const int64_t from = _piece.before + position;
        const float level = loudest(old), ofPiece = loudest(_piece.data.part(from, from + old.length()));
        if (ofPiece >= QuietLevel)
            inside = int64_t(double(inside) * longest * std::min(level / ofPiece, 1.0F));
        else if (level < QuietLevel)
            inside = 0; // both pause here
        else
            outside = mostOutside; // the old sound fades by itself, and on both sides of the end
    }

    /// Where the removed sound paused, the fade doesn't reach into the sound beside it, such as a drum hit.
    void fadeOverCut(int64_t extra) {
        _left.pauses = pausesBehind(_track.data, _range.start());
        _right.pauses = pausesBefore(_track.data, _range.end());
        if (!_left.pauses)
            _left.before = std::min({extra, _range.start() - _before.start, cameBefore()});
        if (!_right.pauses)
            _left.behind = std::min({extra, _after.end - _range.end(), goesOn()});
        _right.before = _left.before;
        _right.behind = _left.behind;
    }

    std::vector<QMTrackFade> fades(std::initializer_list<Stretch> stretches) const {
        std::vector<QMTrackFade> fades;
        for (const auto &[from, to] : stretches)
            if (from < to)
                fades.push_back({from, mix(from, to)});
        return fades;
    }

    /// Returns the clip that contains an end of the range.
    QMClip clipAt(int64_t position) const {
        if (_track.posInGap(position))
            return {position, position, 0};
        return {_track.clipStart(position), _track.clipEnd(position), 0};
    }

    /// Returns the old sound from a position on, as it continues in its clip.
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
              [=, this](int64_t i) {
                  const bool isHeard = _left.joins && !(_left.pauses && from + i >= 0);
                  return isHeard ? gain(from + i, _left.rests ? 1 : 1 - _left.across(from + i)) : 0;
              }},
             {fresh,
              [=, this](int64_t i) {
                  const double share = _left.across(from + i) - _right.across(from + i);
                  return _length > 0 ? gain(from + i, std::max(share, 0.0)) : 0;
              }},
             {old(_after, _range.end() + from - _length, frames),
              [=, this](int64_t i) {
                  const bool isHeard = _right.joins && !(_right.pauses && from + i < _length);
                  return isHeard ? gain(from + i, _right.rests ? 1 : _right.across(from + i)) : 0;
              }}},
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
