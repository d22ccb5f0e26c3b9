#include "framework/model/QMSoundData.h"

#include "framework/model/QMDataFragment.h"

#include <algorithm>
#include <cassert>
#include <cstring>

QMSoundData::QMSoundData(const QMSoundQuality &quality) : QMSoundData(quality, Pieces()) {}

QMSoundData::QMSoundData(const QMSoundQuality &quality, Pieces pieces) :
    _quality(quality), _pieces(std::make_shared<const Pieces>(std::move(pieces))) {}

QMSoundData QMSoundData::silence(const QMSoundQuality &quality, int64_t frames) {
    if (frames <= 0)
        return QMSoundData(quality);
    return QMSoundData(quality, Pieces{{nullptr, 0, 0, frames, nullptr, nullptr}});
}

QMSoundData QMSoundData::store(const QMSoundQuality &quality, const void *samples, int64_t frames) {
    if (frames <= 0)
        return QMSoundData(quality);
    return QMSoundData(quality, {QMDataFragment::store(quality, samples, frames)});
}

QMSoundData::QMSoundData(const QMSoundQuality &quality,
                         const std::vector<std::shared_ptr<const QMDataFragment>> &fragments) :
    _quality(quality) {
    Pieces pieces;
    for (const auto &fragment : fragments) {
        const int64_t start = pieces.empty() ? 0 : pieces.back().end();
        pieces.push_back({fragment, 0, start, fragment->frames(), nullptr, nullptr});
    }
    _pieces = std::make_shared<const Pieces>(std::move(pieces));
}

int64_t QMSoundData::length() const { return _pieces->empty() ? 0 : _pieces->back().end(); }

QMSoundData::Pieces::const_iterator QMSoundData::pieceAt(int64_t position) const {
    return std::partition_point(_pieces->begin(), _pieces->end(),
                                [=](const Piece &piece) { return piece.end() <= position; });
}

template <class Read> bool QMSoundData::readPieces(void *to, int64_t position, int64_t frames,
                                                   int64_t frameBytes, const Read &read) const {
    if (frames <= 0)
        return true;
    auto *bytes = static_cast<std::byte *>(to);
    const int64_t end = position + frames;
    int64_t at = std::clamp<int64_t>(0, position, end);
    std::memset(bytes, 0, size_t((at - position) * frameBytes));
    for (auto piece = pieceAt(at); piece != _pieces->end() && at < end; ++piece) {
        const int64_t length = std::min(end, piece->end()) - at;
        std::byte *target = bytes + (at - position) * frameBytes;
        if (!piece->fragment)
            std::memset(target, 0, size_t(length * frameBytes));
        else if (!read(*piece->fragment, target, piece->offset + at - piece->start, length))
            return false;
        at += length;
    }
    if (at < end)
        std::memset(bytes + (at - position) * frameBytes, 0, size_t((end - at) * frameBytes));
    return true;
}

void QMSoundData::read(void *to, int64_t position, int64_t frames) const {
    const int64_t size = _quality.sample();
    readPieces(to, position, frames, size,
               [size](const QMDataFragment &fragment, std::byte *target, int64_t first, int64_t count) {
                   fragment.readData(target, first * size, count * size);
                   return true;
               });
}

bool QMSoundData::readIntegers(void *to, int64_t position, int64_t frames, int bytes) const {
    const int64_t channels = _quality.channels();
    return readPieces(to, position, frames, channels * bytes,
                      [=](const QMDataFragment &fragment, std::byte *target, int64_t first, int64_t count) {
                          return fragment.readIntegers(target, first * channels, count * channels, bytes);
                      });
}

std::pair<int64_t, int64_t> QMSoundData::Piece::wholeSteps() const {
    constexpr int64_t Step = QMSummary::Factor;
    const int64_t last = offset + length;
    const int64_t from = std::min((offset + Step - 1) / Step * Step, last);
    const int64_t to = last == fragment->frames() ? last : std::max(last / Step * Step, from);
    return {from, to};
}

void QMSoundData::summariseEnds(Piece &piece) const {
    if (!piece.fragment)
        return;
    const auto summarise = [&](int64_t from, int64_t to) -> std::shared_ptr<const QMSummary> {
        if (from == to)
            return nullptr;
        const int64_t size = _quality.sample();
        std::vector<std::byte> samples(size_t((to - from) * size));
        piece.fragment->readData(samples.data(), from * size, int64_t(samples.size()));
        return std::make_shared<const QMSummary>(_quality, samples.data(), to - from);
    };
    const auto [from, to] = piece.wholeSteps();
    piece.head = summarise(piece.offset, from);
    piece.tail = summarise(to, piece.offset + piece.length);
}

/// Appends a range of this data to other pieces, and merges adjoining parts of the same fragment.
void QMSoundData::copyTo(Pieces &pieces, int64_t from, int64_t to) const {
    for (auto piece = pieceAt(from); piece != _pieces->end() && piece->start < to; ++piece) {
        const int64_t first = std::max(from, piece->start), last = std::min(to, piece->end());
        if (first >= last)
            continue;
        Piece copy = *piece;
        copy.offset += first - piece->start;
        copy.start = pieces.empty() ? 0 : pieces.back().end();
        copy.length = last - first;
        bool changed = copy.length != piece->length;
        if (!pieces.empty()) {
            const Piece &before = pieces.back();
            if (before.fragment == copy.fragment &&
                (!copy.fragment || before.offset + before.length == copy.offset)) {
                copy.offset = before.offset;
                copy.start = before.start;
                copy.length += before.length;
                pieces.pop_back();
                changed = true;
            }
        }
        if (changed)
            summariseEnds(copy);
        pieces.push_back(std::move(copy));
    }
}

QMSoundData QMSoundData::part(int64_t from, int64_t to) const {
    Pieces pieces;
    copyTo(pieces, from, to);
    return QMSoundData(_quality, std::move(pieces));
}

QMSoundData QMSoundData::replaced(int64_t from, int64_t to, const QMSoundData &by) const {
    assert(0 <= from && from <= to && to <= length());
    assert(by._quality == _quality);
    Pieces pieces;
    pieces.reserve(_pieces->size() + by._pieces->size() + 1);
    copyTo(pieces, 0, from);
    by.copyTo(pieces, 0, by.length());
    copyTo(pieces, to, length());
    return QMSoundData(_quality, std::move(pieces));
}

QMPeak QMSoundData::Piece::peak(int channel, int64_t from, int64_t to) const {
    if (!fragment)
        return {0, 0};
    const int64_t first = offset + from - start, last = offset + to - start;
    const auto [wholeFrom, wholeTo] = wholeSteps();
    QMPeak peak;
    if (first < wholeFrom)
        peak.add(head->peak(channel, 0, QMSummary::Factor));
    if (std::max(first, wholeFrom) < std::min(last, wholeTo))
        peak.add(fragment->summary().peak(channel, std::max(first, wholeFrom), std::min(last, wholeTo)));
    if (last > wholeTo)
        peak.add(tail->peak(channel, 0, QMSummary::Factor));
    return peak;
}

QMPeak QMSoundData::peak(int channel, int64_t from, int64_t to) const {
    QMPeak peak;
    for (auto piece = pieceAt(from); piece != _pieces->end() && piece->start < to; ++piece) {
        const int64_t first = std::max(from, piece->start), last = std::min(to, piece->end());
        if (first < last)
            peak.add(piece->peak(channel, first, last));
    }
    return peak;
}

std::vector<std::weak_ptr<const QMDataFragment>> QMSoundData::fragments() const {
    std::vector<std::weak_ptr<const QMDataFragment>> fragments;
    for (const Piece &piece : *_pieces)
        if (piece.fragment)
            fragments.push_back(piece.fragment);
    return fragments;
}

bool QMSoundData::summarise(const std::vector<int64_t> &bounds, QMPeak *peaks, bool waits) const {
    if (bounds.back() - bounds.front() < QMSummary::Factor * int64_t(bounds.size() - 1)) {
        summariseSamples(bounds, peaks);
        return true;
    }
    bool all = true;
    const int channels = _quality.channels();
    auto first = pieceAt(bounds.front());
    for (size_t i = 0; i + 1 < bounds.size(); i++, peaks += channels) {
        std::fill_n(peaks, channels, QMPeak());
        while (first != _pieces->end() && first->end() <= bounds[i])
            ++first;
        for (auto piece = first; piece != _pieces->end() && piece->start < bounds[i + 1]; ++piece) {
            if (!waits && piece->fragment && !piece->fragment->isSummarised()) {
                all = all && piece->fragment->isUnreadable();
                continue;
            }
            const int64_t from = std::max(bounds[i], piece->start),
                          to = std::min(bounds[i + 1], piece->end());
            for (int channel = 0; channel < channels; channel++)
                peaks[channel].add(piece->peak(channel, from, to));
        }
    }
    return all;
}

void QMSoundData::summariseSamples(const std::vector<int64_t> &bounds, QMPeak *peaks) const {
    constexpr int64_t Block = 1 << 14; // small enough for the processor's cache
    std::vector<std::byte> samples;
    int64_t start = 0, end = 0; // the range of the frames in the buffer
    for (size_t i = 0; i + 1 < bounds.size(); i++, peaks += _quality.channels()) {
        const int64_t from = std::clamp<int64_t>(bounds[i], 0, length());
        const int64_t to = std::clamp<int64_t>(bounds[i + 1], from, length());
        std::fill_n(peaks, _quality.channels(), QMPeak());
        if (from == to)
            continue;
        if (to > end) {
            start = from;
            end = std::clamp(std::min(bounds.back(), length()), to, std::max(to, from + Block));
            samples.resize(size_t((end - start) * _quality.sample()));
            read(samples.data(), start, end - start);
        }
        QMSummary::findPeaks(_quality, samples.data() + (from - start) * _quality.sample(), to - from, peaks);
    }
}
