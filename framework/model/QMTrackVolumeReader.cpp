#include "framework/model/QMTrackVolumeReader.h"

#include "framework/model/QMSound.h"
#include "framework/model/QMSoundReader.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMErrorPresenter.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "framework/sources/QMAudioConverter.h"
#include "framework/sources/QMEffectChain.h"

#include <QCoreApplication>
#include <QLocale>
#include <algorithm>

using platform::AudioBuffers;
using platform::StreamDescription;

static constexpr int64_t GainStep = 128;

/// The effects get the sound in the track's own format, with its own number of channels.
static std::shared_ptr<QMAudioSource> readerOf(const QMTrack &track, const QMSoundSelection &range,
                                               const std::shared_ptr<QMEffectChain> &effects) {
    const auto reader = QMSoundReader::readSound(
        track.sound(), {range.start() - track.offset(), range.end() - track.offset()});
    if (!effects)
        return reader;
    effects->setSource(reader);
    return effects;
}

QMTrackVolumeReader::QMTrackVolumeReader(const std::shared_ptr<const QMTrack> &track,
                                         const QMSoundSelection &range, int channels, Loudness loudness) :
    _track(track),
    _range(range),
    _loudness(loudness),
    _format(StreamDescription::native(track->sound()->quality().rate(), channels)),
    _effects(track->effects().empty() ? nullptr : std::make_shared<QMEffectChain>(track->effects())),
    _input(std::make_shared<QMAudioConverter>(readerOf(*track, range, _effects), _format)),
    _position(range.start()) {}

QMTrackVolumeReader::QMTrackVolumeReader(const std::shared_ptr<const QMTrack> &track) :
    QMTrackVolumeReader(track, {track->offset(), track->offset() + track->sound()->length()},
                        track->sound()->quality().channels(), Envelopes) {}

void QMTrackVolumeReader::start() {
    const auto &metadata = _track->metadata();
    const bool muted = metadata->value("mute").toBool();
    _volume = _loudness == Envelopes ? 1 : muted ? 0 : metadata->value("volume").toFloat();
    _position = _range.start();
    _input->start();
    if (_effects && !_effects->missing().isEmpty())
        QMErrorPresenter::showMessage(
            QCoreApplication::translate("QMTrackVolumeReader", "An effect could not be applied."),
            QCoreApplication::translate("QMTrackVolumeReader",
                                        "The track is heard without %1: not installed, or not made for its "
                                        "rate or channels.")
                .arg(QLocale().createSeparatedList(_effects->missing())));
}

std::pair<float, float> QMTrackVolumeReader::gainsAt(int64_t frame) const {
    if (_format.channels == 1) // panning doesn't apply to a single channel
        return {_track->volumes()->volumeAt(frame - _track->offset()) * _volume, 0};
    const auto [left, right] = _track->volumesAt(frame - _track->offset());
    return {left * _volume, right * _volume};
}

/// Gains are calculated at intervals, and change linearly between them.
void QMTrackVolumeReader::applyGains(const AudioBuffers &buffers, int64_t frames) const {
    std::pair<float, float> from = gainsAt(_position);
    for (int64_t start = 0; start < frames; start += GainStep) {
        const int64_t length = std::min(GainStep, frames - start);
        const std::pair<float, float> to = gainsAt(_position + start + length);
        for (int channel = 0; channel < buffers.count(); channel++) {
            const float first = channel == 0 ? from.first : from.second;
            const float step = ((channel == 0 ? to.first : to.second) - first) / float(length);
            float *samples = buffers.samples<float>(channel) + start;
            for (int64_t i = 0; i < length; i++)
                samples[i] *= first + step * float(i);
        }
        from = to;
    }
}

bool QMTrackVolumeReader::retrieveData(const AudioBuffers &buffers, int64_t &frames) {
    if (!_input->retrieveData(buffers, frames) || frames == 0)
        return false;
    applyGains(buffers, frames);
    _position += frames;
    return true;
}
