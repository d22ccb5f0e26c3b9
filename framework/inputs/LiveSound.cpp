#include "framework/inputs/LiveSound.h"

#include "framework/sources/QMAudioConverter.h"
#include "platform/audio/ByteRing.h"
#include "platform/audio/FrameRing.h"

#include <cmath>
#include <semaphore>

using namespace std::chrono_literals;
using platform::AudioBuffers;
using platform::AudioTime;
using platform::AudioTurn;
using platform::StreamDescription;

/// How long the pulling thread waits for a device that may be gone.
static constexpr auto Patience = 300ms;

/// The sound that hasn't been pulled, in its original rate: a source that ends where another rate begins, and
/// is then started again.
class LiveSound::Pieces : public QMAudioSource {
public:
    Pieces(int channels, bool waits, std::atomic<int64_t> &lost) :
        _frames(channels, Room), _places(Room / 32 * sizeof(Place)), _waits(waits), _lost(lost) {}

    void push(const AudioBuffers &channels, const AudioTurn &turn) {
        // If there is no room, the turn is lost, which the position of the next one shows.
        if (_frames.room() < turn.frames || _places.room() < int64_t(sizeof(Place)))
            return;
        const Place place = {turn.position, _frames.write(channels, turn.frames), turn.rate};
        _places.write(&place, sizeof(place));
        wake();
    }
    void close() {
        _places.close();
        _frames.close();
        wake();
    }

    bool isClosed() const { return _places.isClosed(); }

    /// Waits for the first piece with a rate. Returns false if there is none, at the moment or at all.
    bool findPiece() {
        while (_piece.frames == 0 && _places.read(&_piece, sizeof(_piece)) == 0) {
            if (_places.atEnd() || !_waits)
                return false;
            _isAwake = false;
            if (_places.count() == 0 && !_places.isClosed() && !_wakes.try_acquire_for(Patience))
                return false;
        }
        return true;
    }
    bool isAtEnd() const { return _piece.frames == 0 && _places.atEnd(); }

    StreamDescription format() const override { return StreamDescription::native(_rate, _frames.channels()); }
    void start() override { _rate = _piece.rate; }
    bool moreToCome() const override { return !isAtEnd() && (_piece.frames == 0 || _piece.rate == _rate); }

    bool retrieveData(const AudioBuffers &buffers, int64_t &frames) override {
        const int64_t asked = std::exchange(frames, 0);
        do {
            if (!findPiece() || _piece.rate != _rate)
                return false;
            dropOverlap();
        } while (_piece.frames == 0);

        if (const int64_t missing = _piece.position - *_next; missing > 0) {
            frames = std::min(asked, missing);
            buffers.silence(0, frames * int64_t(sizeof(float)));
            _lost += frames;
        } else {
            frames = _frames.read(buffers, std::min(asked, _piece.frames));
            _piece.position += frames;
            _piece.frames -= frames;
        }
        *_next += frames;
        return true;
    }

private:
    struct Place {
        int64_t position, frames;
        double rate;
    };

    void wake() {
        if (!_isAwake.exchange(true))
            _wakes.release();
    }

    /// After a delay, or when it is opened again, a device may deliver frames for a time that has already
    /// been filled, by sound or by silence. These are dropped.
    void dropOverlap() {
        if (!_next)
            _next = _piece.position;
        const int64_t overlap = std::clamp<int64_t>(*_next - _piece.position, 0, _piece.frames);
        _frames.drop(overlap);
        _piece.position += overlap;
        _piece.frames -= overlap;
    }

    platform::FrameRing _frames;
    platform::ByteRing _places; ///< contains a Place for each turn
    std::atomic<bool> _isAwake = false;
    std::counting_semaphore<> _wakes{0};
    const bool _waits;
    std::atomic<int64_t> &_lost;

    // The following members belong to the pulling thread.
    Place _piece = {};            ///< the next piece, or the rest of it
    double _rate = 0;             ///< of the pieces up to the end of this source
    std::optional<int64_t> _next; ///< the expected position of the next piece
};

LiveSound::LiveSound(double rate, int channels, bool waits) :
    _format(StreamDescription::native(rate, channels)),
    _pieces(std::make_shared<Pieces>(channels, waits, _lost)) {}

LiveSound::~LiveSound() = default;

void LiveSound::push(const AudioBuffers &channels, const AudioTurn &turn) {
    _pieces->push(channels, turn);
    markTurn(turn);
}

void LiveSound::close() { _pieces->close(); }

bool LiveSound::isClosed() const { return _pieces->isClosed(); }

bool LiveSound::pull(const AudioBuffers &buffers, int64_t &frames) {
    const int64_t asked = std::exchange(frames, 0);
    while (_converter || _pieces->findPiece()) {
        if (!_converter) {
            _converter = std::make_shared<QMAudioConverter>(_pieces, _format);
            _converter->setMaster(true);
            _converter->start();
        }
        const bool isEnd = !_pieces->moreToCome();
        frames = asked;
        if (_converter->retrieveData(buffers, frames))
            return true;
        if (isEnd)
            _converter.reset(); // it has delivered everything that it held
        else if (_pieces->moreToCome())
            return false;
    }
    return false;
}

bool LiveSound::moreToCome() const { return _converter || !_pieces->isAtEnd(); }

void LiveSound::markTurn(const AudioTurn &turn) {
    if (_pushedRate == 0)
        _rateBegin = turn.position;
    // Calculates the gap between the two rates in the new one.
    if (_pushedRate != turn.rate && _pushedRate > 0) {
        _rateBeginFrame += double(_pushed - _rateBegin) * _format.rate / _pushedRate;
        _rateBegin = _pushed;
    }
    _pushedRate = turn.rate;
    _pushed = turn.position + turn.frames;
    _last.set(
        {_rateBeginFrame + double(turn.position - _rateBegin) * _format.rate / turn.rate, turn.captured});
}

std::optional<int64_t> LiveSound::frameAt(AudioTime time) const {
    const Mark &last = _last.get();
    if (last.frame < 0)
        return {};
    return std::llround(last.frame + std::chrono::duration<double>(time - last.time).count() * _format.rate);
}
