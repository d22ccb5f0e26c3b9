/*
 * Implements all equalizers as one batch action, whose _bands selects the kind: Phono, Records, or
 * the number of bands of a layout in QMBands. _curve matters for Phono only. apply turns the curve
 * or the settings into a QMResponse and filters the track with it. Both numbers can come from
 * batch documents through decode or from recorded actions through setRecorded, which don't check
 * them; canChange does.
 */
#include "app/equalizers/QMEqualizerAction.h"

#include "app/equalizers/CLPPreset.h"
#include "app/equalizers/PhonoCurves.h"
#include "app/equalizers/QMFilterController.h"
#include "framework/effects/ApplyToTrack.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"

// Returns an invalid QVariant for Phono, which has no settings, and for unknown numbers of bands.
static QVariant defaultsFor(int bands) {
    if (const QMBands *layout = QMBands::withCount(bands))
        return QMEqualizerController::defaults(*layout);
    return bands == QMEqualizerAction::Records ? QVariant(QMLPController::defaults) : QVariant();
}

static bool isCurve(int curve) { return curve >= 0 && curve < int(curves.size()); }

QMEqualizerAction::QMEqualizerAction(int bands, int curve) :
    QMStandardBatchAction("QMEqualizerAction", {}, defaultsFor(bands)), _bands(bands), _curve(curve) {}

QString QMEqualizerAction::title() const {
    if (_bands == Records)
        return tr("LP / 78 rpm Equalizer");
    if (_bands != Phono)
        return tr("%1-Band Equalizer").arg(_bands);
    switch (_curve) {
    case 0:
        return tr("RIAA Playback");
    case 1:
        return tr("RIAA Recording");
    case 2:
        return tr("RIAA Playback (IEC)");
    // Also reached by unknown indices, which canChange refuses.
    default:
        return tr("RIAA Recording (IEC)");
    }
}

// Returns nullptr where there is nothing to set: for Phono and for unknown numbers of bands.
QMSettingsDialog *QMEqualizerAction::makeController() const {
    if (const QMBands *bands = QMBands::withCount(_bands))
        return new QMEqualizerController(*bands);
    return _bands == Records ? new QMLPController : nullptr;
}

bool QMEqualizerAction::canChange(const QMTrack &track, const QMSoundSelection &selected) const {
    const bool isKnown = _bands == Phono ? isCurve(_curve) : _bands == Records || QMBands::withCount(_bands);
    return isKnown && QMStandardBatchAction::canChange(track, selected);
}

platform::Result<> QMEqualizerAction::apply(QMTrack &track, const QMSoundSelection &selected,
                                            QMProcessing &task) const {
    const double rate = track.sound()->quality().rate();
    const QVariantMap map = settings().toMap();
    const QMBands *bands = QMBands::withCount(_bands);
    // The last case indexes `curves` unchecked, so the numbers must have passed canChange.
    const QMResponse response = bands               ? CEquPreset(*bands, map).CreateFilter(rate)
                                : _bands == Records ? CLPPreset(map).CreateFilter(rate)
                                                    : QMResponse(curves[size_t(_curve)], rate);
    // A flat response would change nothing, so the track is left alone and this counts as success.
    if (response.isFlat())
        return {};
    const auto effect = std::make_shared<QMResponseEffect>(title(), response, QMResponseEffect::Large);
    return applyToTrack(*effect, track, selected, task);
}

QVariant QMEqualizerAction::recorded() const {
    // These are the keys that loadEqualizers names for the phono commands, "name tag".
    if (_bands == Phono)
        return QVariantMap{{"name", title()}, {"tag", _curve}};
    QVariantMap recorded = settings().toMap();
    if (const QMBands *bands = QMBands::withCount(_bands))
        recorded.insert({{"bands", _bands}, {"index", int(bands - QMBands::all().data())}});
    return recorded;
}

void QMEqualizerAction::setRecorded(const QVariantMap &recorded) {
    if (_bands == Phono) {
        // A missing tag becomes 0, the index of RIAA.
        _curve = recorded["tag"].toInt();
        return;
    }
    if (_bands != Records)
        _bands = recorded["bands"].toInt();
    // Has to follow the change of _bands, as the defaults depend on it. They also determine the
    // keys: missing settings get their default, and others, such as "index", are dropped.
    QVariantMap map = defaultsFor(_bands).toMap();
    for (auto setting = map.begin(); setting != map.end(); ++setting)
        *setting = recorded.value(setting.key(), *setting);
    setSettings(map);
}

void QMEqualizerAction::encode(platform::ArchiveEncoder &encoder) const {
    encoder.setInteger("QMBands", _bands);
    encoder.setInteger("QMAction", _curve);
    QMStandardBatchAction::encode(encoder);
}

void QMEqualizerAction::decode(const platform::ArchiveDecoder &decoder) {
    _bands = decoder.value("QMBands").toInt();
    _curve = decoder.value("QMAction").toInt();
    QMStandardBatchAction::decode(decoder);
}
