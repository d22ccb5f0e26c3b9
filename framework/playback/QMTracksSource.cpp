#include "framework/playback/QMTracksSource.h"

#include "framework/model/QMSound.h"
#include "framework/model/QMSoundReader.h"
#include "framework/model/QMTrack.h"
#include "framework/playback/QMReel.h"
#include "framework/sources/QMAudioConverter.h"
#include "framework/sources/QMEffectChain.h"
#include "framework/sources/QMSourceBuffer.h"

using platform::StreamDescription;

/// The seconds of preceding sound that effects get first, so that an echo continues.
static constexpr double Lead = 2;
/// The frames of each track that are read from disk before they are needed. A hard disk takes most of a
/// second to reach all parts of a large document, and every track gets to its next part at the same time.
static constexpr int64_t DiskAhead = 131'072;
/// The frames that are ready for the device, if no effects have to follow their settings.
static constexpr int64_t Ahead = 40'960;

namespace {

/// The sound of a track in a range of the timeline, repeated for ever if the range loops.
class TrackRange : public QMBasicAudioTransformer {
public:
    TrackRange(const QMTrack &track, double scale, const QMPlayRange &range) :
        QMBasicAudioTransformer(readerOf(track, scale, range)),
        _range(range),
        _scale(scale),
        _start(frameAt(range.start, track, scale)),
        _first(frameAt(range.from, track, scale)) {}

    void start() override {
        QMBasicAudioTransformer::start();
        jumpTo(_first);
        _read = _rounds = 0;
    }

    bool retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) override {
        if (_range.loops && _range.start < _range.end) {
            for (; _read == roundEnd(); _rounds++)
                jumpTo(_start);
            frames = std::min(frames, roundEnd() - _read);
        }
        const bool came = QMBasicAudioTransformer::retrieveData(buffers, frames);
        _read += frames;
        return came;
    }

private:
    static int64_t frameAt(int64_t position, const QMTrack &track, double scale) {
        return scaledPosition(position, scale) - track.offset();
    }
    static std::shared_ptr<QMAudioSource> readerOf(const QMTrack &track, double scale,
                                                   const QMPlayRange &range) {
        // At another rate, some rounds are longer by a frame.
        return QMSoundReader::readSound(track.sound(), {frameAt(range.start, track, scale),
                                                        frameAt(range.end, track, scale) + int(range.loops)});
    }

    /// Returns the end of the present round, calculated from the very beginning, so that tracks stay together
    /// however often they loop.
    int64_t roundEnd() const {
        const int64_t frames = _range.end - _range.from + _rounds * (_range.end - _range.start);
        return scaledPosition(frames, _scale);
    }

    const QMPlayRange _range;
    const double _scale; ///< frames of the track for each frame of the timeline
    const int64_t _start, _first;
    int64_t _read = 0;
    int64_t _rounds = 0;
};

} // namespace

QMTracksSource::QMTracksSource(const Tracks &tracks, double rate, const QMPlayRange &range, bool goesOn) :
    _format(StreamDescription::interleaved(rate, 2 * int(tracks.size()), 32)),
    _range(range),
    _block(StreamDescription::native(rate, 2), 2048) {
    for (const auto &track : tracks)
        _parts.push_back(partOf(*track, rate, goesOn));
}

QMTracksSource::Part QMTracksSource::partOf(const QMTrack &track, double rate, bool goesOn) const {
    const double trackRate = track.sound()->quality().rate(), scale = trackRate / rate;
    const StreamDescription format = StreamDescription::native(rate, 2);
    QMPlayRange range = _range;
    if (goesOn && !track.effects().empty())
        range.from = std::max(range.from - int64_t(Lead * rate), range.start);
    const auto buffer =
        std::make_shared<QMSourceBuffer>(std::make_shared<TrackRange>(track, scale, range), DiskAhead);
    buffer->setWaitForData(true);
    if (track.effects().empty())
        return {nullptr, std::make_shared<QMAudioConverter>(buffer, format)};

    const auto effects = std::make_shared<QMEffectChain>(track.effects());
    effects->setSource(buffer);
    effects->setLive(true);
    effects->setLead(scaledPosition(_range.from, scale) - scaledPosition(range.from, scale));
    return {effects, std::make_shared<QMAudioConverter>(effects, format)};
}

int64_t QMTracksSource::ahead() const {
    const bool hasEffects =
        std::ranges::any_of(_parts, [](const Part &part) { return part.effects != nullptr; });
    return hasEffects ? int64_t(_format.rate * QMReel::LeastAhead) : Ahead;
}

bool QMTracksSource::followEffects(const Tracks &tracks) {
    bool follows = true;
    for (size_t i = 0; i < _parts.size(); i++) {
        const auto &effects = _parts[i].effects;
        follows &= effects ? effects->follow(tracks[i]->effects()) : tracks[i]->effects().empty();
    }
    return follows;
}

void QMTracksSource::start() {
    for (const Part &part : _parts)
        part.source->start();
    _position = 0;
}

void QMTracksSource::stop() {
    for (const Part &part : _parts)
        part.source->stop();
}

bool QMTracksSource::retrieveData(const platform::AudioBuffers &buffers, int64_t &frames) {
    const bool isEndless = _range.loops && _range.start < _range.end;
    const int64_t most = isEndless ? frames : std::max<int64_t>(_range.end - _range.from - _position, 0);
    frames = std::min({frames, most, _block.frames()});
    const size_t channels = 2 * _parts.size();
    for (size_t i = 0; i < _parts.size(); i++) {
        const int64_t read = _parts[i].source->retrieveAll(_block.buffers(), frames);
        _block.buffers().silence(read * int64_t(sizeof(float)), (frames - read) * int64_t(sizeof(float)));
        for (size_t side = 0; side < 2; side++) {
            const float *from = _block.buffers().samples<float>(int(side));
            float *to = buffers.samples<float>(0) + 2 * i + side;
            for (int64_t frame = 0; frame < frames; frame++)
                to[size_t(frame) * channels] = from[frame];
        }
    }
    _position += frames;
    return frames > 0 && !error();
}

std::optional<platform::Error> QMTracksSource::error() const {
    for (const Part &part : _parts)
        if (const auto error = part.source->error())
            return error;
    return {};
}
