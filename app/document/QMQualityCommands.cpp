#include "app/document/QMQualityCommands.h"

#include "app/document/QMDocumentPlayback.h"
#include "app/document/QMSoundDocument.h"
#include "app/document/QMSoundQualityController.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMSoundReader.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMErrorPresenter.h"
#include "framework/services/QMTaskSplitter.h"
#include "framework/sources/QMAudioConverter.h"
#include "framework/sources/QMQuantiser.h"

#include <cmath>

using platform::Result;
using Track = std::shared_ptr<QMTrack>;

namespace {

/// What the user wants of all tracks.
class QualityChange {
public:
    QualityChange(const QVariantMap &settings, int64_t playHead) :
        _rate(settings["rate"].toDouble()),
        _depth(settings["depth"].toInt()),
        _keepsSamples(settings["resample"].toBool()),
        _quantizes(settings["quantize"].toBool()),
        _dithers(settings["dither"].toBool()),
        _playHead(playHead) {}

    void apply(QMSoundDocument &document, QMProcessing &task) const;

private:
    Result<QMSoundDocument::Tracks> changed(const QMSoundDocument::Tracks &tracks, QMProcessing &task) const;
    Result<Track> changed(const Track &track, QMProcessing &task) const;
    Result<Track> quantized(const Track &track, QMProcessing &task) const;
    void finish(QMSoundDocument &document, const QMSoundDocument::Tracks &tracks) const;

    /// How many frames there will be for each one. Nobody hears a tenth of a hertz: it is not worth new
    /// samples.
    double growth(double rate) const {
        return _keepsSamples || std::abs(rate - _rate) <= 0.1 ? 1 : _rate / rate;
    }

    const double _rate;
    const int _depth;
    const bool _keepsSamples;
    const bool _quantizes;
    const bool _dithers;
    const int64_t _playHead;
};

} // namespace

void QualityChange::apply(QMSoundDocument &document, QMProcessing &task) const {
    for (bool finished = false; !finished;) {
        const auto [state, tracks] =
            platform::inMain([&] { return std::pair(document.state(), document.tracks()); });
        const auto changed = this->changed(tracks, task);
        if (!changed)
            return QMErrorPresenter::presentError(changed.error());
        // What the user changed meanwhile, such as a volume, would be lost: it goes through this, too.
        finished = platform::inMain([&] {
            const bool isSame = document.state() == state && document.tracks() == tracks;
            if (isSame)
                finish(document, *changed);
            return isSame;
        });
    }
}

void QualityChange::finish(QMSoundDocument &document, const QMSoundDocument::Tracks &tracks) const {
    if (tracks == document.tracks())
        return document.setBits(_depth);
    const double growth = this->growth(document.rate());
    const auto markers = QMMarkerList::scaledMarkers(document.markers()->markers(), growth);
    const int current = document.indexOf(document.currentTrack());
    document.setTracks(tracks, markers, _depth);
    document.setCurrentTrack(tracks[size_t(current)]);
    document.playback().controller().setPlayerPos(scaledPosition(_playHead, growth));
}

Result<QMSoundDocument::Tracks> QualityChange::changed(const QMSoundDocument::Tracks &tracks,
                                                       QMProcessing &task) const {
    QMTaskSplitter steps(task, int(tracks.size()) * 2);
    QMSoundDocument::Tracks all;
    for (const Track &track : tracks) {
        const Result<Track> one = changed(track, steps);
        if (!one)
            return one.error();
        all.push_back(*one);
    }
    return all;
}

/// The track itself when nothing changes in it. Takes two steps of the task.
Result<Track> QualityChange::changed(const Track &track, QMProcessing &task) const {
    QMSoundQuality quality = track->sound()->quality();
    const double growth = this->growth(quality.rate());
    Track same = track;
    if (float(quality.rate()) != float(_rate)) { // as precise as settings keep it
        quality.setRate(_rate);
        if (growth == 1)
            same = track->duplicateWithSound(QMSound::soundWithData(track->sound()->data().withRate(_rate)));
    }
    quality.setBytes(std::max(quality.bytes(), _depth >= 24 ? 4 : _depth / 8));
    const Result<Track> converted = same->convertToQuality(quality, &task);
    task.startNextTask();
    if (!converted)
        return converted;
    const Result<Track> result = _quantizes ? quantized(*converted, task) : converted;
    task.startNextTask();
    if (result && *result != track) {
        const QMSoundSelection selection = track->sound()->selection();
        (*result)->sound()->setSelection({scaledPosition(selection.start(), growth),
                                          scaledPosition(selection.end(), growth), selection.mask()});
    }
    return result;
}

Result<Track> QualityChange::quantized(const Track &track, QMProcessing &task) const {
    const QMSoundQuality quality = track->sound()->quality();
    const int precision = quality.bytes() == 4 ? 25 : quality.bytes() * 8;
    if (_depth >= precision)
        return track;
    const auto steps = QMQuantiser::quantised(QMSoundReader::readSound(track->sound()), _depth, _dithers);
    const auto samples = std::make_shared<QMAudioConverter>(steps, quality.format());
    const auto sound = QMSound::soundFromSource(samples, quality, &task);
    if (!sound)
        return sound.error();
    QMSoundData data = (*sound)->data();
    for (const QMGap &gap : track->gaps()) // where noise may go on for some frames
        data = data.replaced(gap.position, gap.end(), QMSoundData::silence(quality, gap.length));
    return track->duplicateWithSound(QMSound::soundWithData(data));
}

const platform::CommandTable &QMQualityCommands::commands() const {
    static const auto table =
        platform::CommandTable().add("characteristics:", &QMQualityCommands::characteristics);
    return table;
}

bool QMQualityCommands::validate(platform::CommandItem &) { return _document.currentTrack() != nullptr; }

void QMQualityCommands::characteristics() {
    const auto track = _document.currentTrack();
    const QMSoundQuality quality = track->sound()->quality();
    auto *dialog = new QMSoundQualityController;
    dialog->doSetSettings({{"rate", float(quality.rate())}, {"depth", _document.bits()}});
    dialog->setChannels(quality.channels());
    const auto change = [track, before = dialog->settings()](QMSoundDocument &document,
                                                             const QVariantMap &settings) {
        if (settings == before)
            return;
        const QualityChange change(settings, document.playback().position());
        document.editInBackground(track, tr("Change Characteristics"),
                                  [=, &document](const Track &, const QMSoundSelection &,
                                                 QMProcessing &task) { change.apply(document, task); });
    };
    _document.ask(dialog, change);
}
