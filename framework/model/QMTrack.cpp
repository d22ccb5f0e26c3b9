#include "framework/model/QMTrack.h"

#include "framework/model/QMSmartEdits.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMSoundMixing.h"
#include "framework/model/QMTrackFades.h"
#include "framework/services/QMAccessController.h"
#include "framework/services/QMUndoManager.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "framework/sources/QMEffectUnit.h"
#include "platform/events/Notifications.h"
#include "platform/events/Threads.h"
#include "platform/system/UserDefaults.h"

#include <QCoreApplication>
#include <algorithm>
#include <limits>

using platform::Notifications;
using platform::Result;

namespace {

struct Texts {
    Q_DECLARE_TR_FUNCTIONS(QMTrack)
};

std::shared_ptr<QMUndoableMutableDictionary> newMetadata(const QMSound &sound) {
    const QVariantMap objects = {{"volume", 1.0},
                                 {"type", sound.quality().channels() == 1 ? 2 : 0},
                                 {"QMBeats", platform::UserDefaults::standard().number("QMDefaultRythm")}};
    return std::make_shared<QMUndoableMutableDictionary>(
        objects, QMap<QString, QString>{{"volume", Texts::tr("Track Volume")},
                                        {"mute", Texts::tr("Playback Status")},
                                        {"type", Texts::tr("Playback Channel")},
                                        {"QMGapsList", Texts::tr("Segments")}});
}

QVariantList toList(const std::vector<QMGap> &gaps) {
    QVariantList list;
    for (const QMGap &gap : gaps) {
        QVariantMap entry = {{"pos", qlonglong(gap.position)}, {"length", qlonglong(gap.length)}};
        if (gap.locked)
            entry["locked"] = true;
        if (!gap.whole.isEmpty()) {
            entry["whole"] = gap.whole;
            entry["wholeBefore"] = qlonglong(gap.wholeBefore);
        }
        list.push_back(entry);
    }
    return list;
}

} // namespace

std::shared_ptr<QMTrack> QMTrack::trackForSound(const std::shared_ptr<QMSound> &sound) {
    return std::shared_ptr<QMTrack>(new QMTrack(sound));
}

QMTrack::QMTrack(const std::shared_ptr<QMSound> &sound) :
    _sound(sound),
    _metadata(newMetadata(*sound)),
    _accessController(std::make_shared<QMAccessController>()),
    _envelopes{QMVolumeList::flat({}, sound->length()),
               QMVolumeList::flat(QMEnvelopeKind::panning(), sound->length())} {}

QMTrack::~QMTrack() = default;

void QMTrack::setUndoManager(const std::shared_ptr<QMUndoManager> &manager) {
    _manager = manager;
    _sound->setUndoManager(manager);
    _metadata->setManager(manager);
    for (const auto &envelope : _envelopes)
        envelope->setUndoManager(manager);
}

QString QMTrack::name() const { return _metadata->value("name").toString(); }

void QMTrack::setName(const QString &name) {
    if (name == this->name())
        return;
    if (const auto manager = undoManager()) {
        manager->add([self = shared_from_this(), before = this->name()] { self->setName(before); });
        manager->setName(Texts::tr("Rename Track"));
    }
    _metadata->setValue("name", name.isEmpty() ? QVariant() : name);
}

int QMTrack::type() const { return _metadata->value("type").toInt(); }

QStringList QMTrack::locations() const {
    if (_sound->quality().channels() >= 2)
        return {Texts::tr("front"), Texts::tr("back")};
    return {Texts::tr("front left"), Texts::tr("front right"),  Texts::tr("front"),
            Texts::tr("back left"),  Texts::tr("back right"),   Texts::tr("back"),
            Texts::tr("center"),     Texts::tr("low frequency")};
}

int64_t QMTrack::offset() const { return _sound->offset(); }

void QMTrack::setOffset(int64_t frames) {
    if (frames == offset())
        return;
    _sound->setOffset(frames);
    Notifications::post(OffsetChanged, shared_from_this());
}

void QMTrack::changeOffset(int64_t frames) {
    const int64_t before = offset();
    if (frames == before)
        return;
    if (const auto manager = undoManager()) {
        manager->add([self = shared_from_this(), before] { self->changeOffset(before); });
        manager->setName(Texts::tr("Move Track"));
    }
    setOffset(frames);
}

void QMTrack::setEnvelopes(const std::vector<std::shared_ptr<QMVolumeList>> &envelopes) {
    if (const auto manager = undoManager())
        manager->add([self = shared_from_this(), before = _envelopes] { self->setEnvelopes(before); });
    // Volume and panning always exist, and come first.
    std::vector<std::shared_ptr<QMVolumeList>> ordered(_envelopes.begin(), _envelopes.begin() + 2);
    for (const auto &envelope : envelopes) {
        if (envelope->type() == QMEnvelopeKind::Volume || envelope->type() == QMEnvelopeKind::Panning)
            ordered[size_t(envelope->type())] = envelope;
        else
            ordered.push_back(envelope);
        envelope->setUndoManager(_manager);
    }
    _envelopes = std::move(ordered);
    Notifications::post(EnvelopesChanged, shared_from_this());
}

bool QMTrack::isShaped() const { return !volumes()->listIsTrivial() || !pannings()->listIsTrivial(); }

std::pair<float, float> QMTrack::volumesAt(int64_t frame) const {
    return volumesFor(volumes()->volumeAt(frame), pannings()->volumeAt(frame));
}

std::pair<float, float> QMTrack::volumesFor(float volume, float panning) {
    constexpr float Half = 0.70710677F;
    const float middle = Half - 0.82842714F * panning * panning;
    return {(middle + panning) * volume / Half, (middle - panning) * volume / Half};
}

bool QMTrack::canMoveVolume(const QMVolume &volume) const {
    const std::vector<QMClip> clips = content().clips();
    return std::any_of(clips.begin(), clips.end(), [&](const QMClip &clip) {
        return clip.start < volume.position && volume.position < clip.end - 1;
    });
}

std::vector<std::shared_ptr<QMEffectUnit>> QMTrack::effects() const { return _effects; }

void QMTrack::setEffects(const std::vector<std::shared_ptr<QMEffectUnit>> &effects) {
    _effects = effects;
    Notifications::post(EffectsChanged, shared_from_this());
}

std::vector<QMGap> QMTrack::gaps() const {
    std::vector<QMGap> gaps;
    for (const QVariant &value : _metadata->value("QMGapsList").toList()) {
        const QVariantMap entry = value.toMap();
        gaps.push_back({entry["pos"].toLongLong(), entry["length"].toLongLong(), entry["locked"].toBool(),
                        entry["whole"].toByteArray(), entry["wholeBefore"].toLongLong()});
    }
    return gaps;
}

QMTrackContent QMTrack::content() const {
    QMTrackContent content{_sound->data(), gaps(), {}, offset(), smartEditLength()};
    for (const auto &envelope : _envelopes)
        content.envelopes.push_back({envelope->kind(), envelope->volumes()});
    return content;
}

int QMTrack::locationFor(int channels, int old) {
    if (channels == 1)
        return old == 1 ? 5 : 2;
    return old >= 3 && old <= 5 ? 1 : 0;
}

/// A position before any that a selection can have.
static constexpr int64_t Earliest = std::numeric_limits<int64_t>::min() / 4;

/// Returns how positions in a sound move when new content is applied, which may also begin elsewhere on the
/// timeline.
static std::vector<QMSoundStretch> changesOf(const QMTrackContent &content, int64_t offset) {
    std::vector<QMSoundStretch> changes;
    for (const QMTrackSwap &swap : content.swaps)
        changes.push_back({swap.range.shiftedBy(-offset), swap.newLength});
    const int64_t later = content.offset - offset;
    if (later > 0)
        changes.push_back({{0, later}, 0});
    else
        changes.push_back({{Earliest, Earliest}, -later});
    return changes;
}

void QMTrack::setContent(const QMTrackContent &content, const QMSoundSelection &selection,
                         const QString &undoName) {
    const int channels = content.data.quality().channels();
    const QMTrackEdit edit{content.swaps, offset() + _sound->length()};
    _sound->startUndoSequence();
    if (channels != _sound->quality().channels())
        _metadata->setValue("type", locationFor(channels, type()));
    _sound->exchange(content.data, selection, changesOf(content, offset()));
    changeOffset(content.offset);
    if (content.gaps != gaps())
        _metadata->setValue("QMGapsList", toList(content.gaps));
    for (size_t i = 0; i < _envelopes.size(); i++)
        _envelopes[i]->replaceVolumesWith(content.envelopes[i].points);
    if (!edit.swaps.empty())
        Notifications::post(Swapped, shared_from_this(), QVariant::fromValue(edit));
    if (!edit.swaps.empty() && _follower)
        _follower(edit);
    _sound->stopUndoSequence(undoName);
}

/// Changes clips without changing the sound.
void QMTrack::change(const QString &undoName, const std::function<void(QMTrackContent &)> &edit) {
    QMTrackContent content = this->content();
    edit(content);
    QMSoundSelection selection = _sound->selection();
    selection.setEnd(std::min(selection.end(), content.data.length()));
    setContent(content, selection, undoName);
}

void QMTrack::resizeGap(const QMGap &gap, int64_t length) {
    change(Texts::tr("Segments"), [&](QMTrackContent &content) {
        content.resizeGap(gap, length);
        content.settleEnvelopes();
    });
}

void QMTrack::lockGap(const QMGap &gap, bool locked) {
    std::vector<QMGap> gaps = this->gaps();
    for (QMGap &each : gaps)
        if (each.position == gap.position)
            each.locked = locked;
    _metadata->setValue("QMGapsList", toList(gaps));
}

void QMTrack::removeAllGaps() {
    change(Texts::tr("Merge Clip"), [](QMTrackContent &content) {
        content.gaps.clear();
        content.settleEnvelopes();
    });
}

QMSoundSelection QMTrack::extendSelection(const QMSoundSelection &selection, int64_t frames) const {
    return content().extended(selection, frames);
}

QMSoundSelection QMTrack::withSurroundings(const QMSoundSelection &selection, int64_t frames) const {
    return content().withoutSplits().extended(selection, frames);
}

QMSoundSelection QMTrack::extendedSelection() const {
    const QMClip clip = content().clipNear(_sound->selection().center());
    return {clip.start, clip.end};
}

QMSoundSelection QMTrack::selectionForEffect(const QMSoundSelection &selection) const {
    if (!selection.isEmpty())
        return selection.within(_sound->length());
    const QMTrackContent content = this->content();
    if (content.posInGap(selection.center()))
        return selection;
    const QMClip clip = content.clipNear(selection.center());
    return {clip.start, clip.end, selection.mask()};
}

int64_t QMTrack::smartEditLength() const { return QMSmartEdits::lengthForRate(_sound->quality().rate()); }

QMTrackPiece QMTrack::copy() const { return copy(_sound->selection()).value(); }

Result<QMTrackPiece> QMTrack::copy(const QMSoundSelection &wanted, QMProcessing *task) const {
    const QMTrackContent content = this->content().withoutSplits();
    const QMSoundSelection selection = wanted.within(content.data.length());
    QMTrackPiece piece = pieceOf(content, selection, smartEditLength());
    const QMSoundSelection range(selection.start() - piece.before, selection.end() + piece.after);
    if (selection.numberSelected(content.data.quality().channels()) < content.data.quality().channels()) {
        const Result<QMSoundData> some = takeChannels(piece.data, selection.mask(), task);
        if (!some)
            return some.error();
        piece.data = *some;
    }
    for (const auto &envelope : _envelopes) {
        QMVolumeList::Points points = envelope->volumesWithEnds(range);
        for (QMVolume &point : points)
            point.position -= range.start();
        piece.envelopes.push_back({envelope->kind(), points});
    }
    return piece;
}

/// Replaces frames, but only in the selected channels.
static void overwrite(QMSoundData &data, int64_t position, const QMSoundData &by, uint16_t mask) {
    const int64_t end = position + by.length();
    const bool whole = by.quality() == data.quality();
    data = data.replaced(position, end,
                         whole ? by : replaceChannels(data.part(position, end), by, mask).value());
}

/// Returns the samples that replace a range: those of a piece, combined with the other channels if the piece
/// has only some.
static Result<QMSoundData> newSamples(const QMTrackContent &content, const QMSoundSelection &range,
                                      const QMTrackPiece &piece, QMProcessing *task) {
    const QMSoundData data = piece.ownData();
    if (data.quality() == content.data.quality())
        return data;
    return replaceChannels(content.data.part(range.start(), range.end()), data, range.mask(), task);
}

/// A piece for some channels replaces their whole range: if it is shorter, silence follows it. If it was cut
/// from a sound, its end fades out over that many frames.
static QMTrackPiece filled(QMTrackPiece piece, const QMSoundSelection &range, int64_t fade) {
    if (piece.length() < range.length()) {
        const int64_t end = piece.data.length() - piece.after;
        const int64_t loud = piece.after == 0 ? end : std::max(end - fade, piece.before);
        piece.data = piece.data.part(0, loud)
                         .joined(faded(piece.data.part(loud, end), false))
                         .joined(QMSoundData::silence(piece.data.quality(), range.length() - piece.length()));
        piece.after = 0;
    }
    return piece;
}

/// If a piece is longer than the range and only for some channels, the others are silent between the end of
/// the range and the following sound. They fade out and in over that many frames.
static void fadeOthers(QMTrackContent &content, const QMSoundSelection &range, int64_t fade) {
    const int64_t place = range.end();
    const int64_t before = std::min(fade, place - std::max(content.clipStart(place - 1), range.start()));
    const int64_t after = std::min(fade, content.clipEnd(place + 1) - place);
    if (before <= 0 || after <= 0 || content.frameInGap(place - 1) || content.frameInGap(place))
        return;
    const auto others = uint16_t(~range.mask());
    const auto overwriteWith = [&](int64_t from, int64_t to, bool in) {
        overwrite(content.data, from, faded(takeChannels(content.data.part(from, to), others).value(), in),
                  others);
    };
    overwriteWith(place - before, place, false);
    overwriteWith(place, place + after, true);
}

/// Crossfades both ends of new samples before they replace a range. This comes first, because a gap that
/// opens behind them then fades the clips that it separates.
static void fadeOver(QMSoundData &track, const QMSoundSelection &range, QMSoundData &fresh,
                     const std::vector<QMTrackFade> &fades) {
    QMSoundData whole = track.replaced(range.start(), range.end(), fresh);
    for (const QMTrackFade &fade : fades)
        overwrite(whole, range.start() + fade.position, fade.data, range.mask());
    const int64_t end = range.start() + fresh.length();
    fresh = whole.part(range.start(), end);
    track = whole.part(0, range.start())
                .joined(track.part(range.start(), range.end()))
                .joined(whole.part(end, whole.length()));
}

/// For a piece with only some channels: the others keep their positions and markers, so only the length
/// behind the range can change.
static void growBehind(QMTrackSwap &swap) {
    const int64_t length = swap.range.length();
    swap.range.setStart(swap.range.end());
    swap.newLength -= length;
    for (QMMarker &marker : swap.markers)
        marker.position -= length;
}

/// Returns the content with adjoining clips merged, because edits crossfade across their borders. If the
/// range becomes shorter, the next split behind it is kept, because a gap opens there.
static QMTrackContent asHeard(QMTrackContent content, const QMSoundSelection &range, int64_t newLength) {
    const auto opens = std::ranges::find_if(
        content.gaps, [&](const QMGap &gap) { return !gap.locked && gap.position >= range.end(); });
    if (newLength >= range.length() || opens == content.gaps.end() || opens->length > 0)
        return content.withoutSplits();
    const QMGap opening = *opens;
    std::erase_if(content.gaps, [&](const QMGap &gap) { return gap.length == 0 && gap != opening; });
    return content;
}

/// Returns whether two clips touch at a position, and may move apart.
static bool isSplitAt(const QMTrackContent &content, int64_t position) {
    return std::ranges::any_of(content.gaps, [=](const QMGap &gap) {
        return gap.position == position && gap.length == 0 && !gap.locked;
    });
}

Result<> QMTrack::replace(const QMSoundSelection &selection, const QMTrackPiece &original,
                          const QString &undoName, QMProcessing *task) {
    if (selection.isEmpty() && original.length() == 0)
        return {};
    QMTrackContent content = this->content();
    QMSoundSelection range = content.reach(selection);
    // A clip that comes back to its place touches the next one again.
    const bool fillsGap = range.isEmpty() && content.isFilledBy(original.length(), range.start());
    if (fillsGap)
        range.setLength(original.length());
    if (content.data.length() == 0)
        content.data = QMSoundData(original.data.quality());
    const bool whole = original.data.quality() == content.data.quality();
    const int64_t extra = original.seams == QMSeams::Hard ? 0 : smartEditLength();
    const QMTrackPiece piece = whole ? original : filled(original, range, extra);
    std::vector<QMTrackFade> fades =
        fadesAround(asHeard(content, range, piece.length()), range, piece, extra);
    const bool opens = piece.length() < range.length() && isSplitAt(content, range.end());
    if (opens && !fades.empty())
        fades.pop_back(); // The gap that opens at the end of the range fades the clips on both sides.
    if (!whole && piece.length() > range.length())
        fadeOthers(content, range, extra);
    Result<QMSoundData> data = newSamples(content, range, piece, task);
    if (!data)
        return data.error();
    std::vector<QMTrackContent::Envelope> envelopes = piece.envelopes;
    for (QMTrackContent::Envelope &envelope : envelopes)
        for (QMVolume &point : envelope.points)
            point.position -= piece.before;

    fadeOver(content.data, range, *data, fades);
    const QMSoundSelection now = content.replace(range, *data, envelopes, piece.gaps);
    if (fillsGap) {
        content.split(now.start());
        content.split(now.end());
    }
    for (QMGap &gap : content.gaps)
        if (opens && gap.position == now.end())
            gap.whole.clear(); // without the sound between them, the clips don't fit together
    QMTrackSwap &swap = content.swaps.front();
    swap.markers = piece.markers;
    swap.sameSound = piece.sameSound || fillsGap; // no sound of the track is replaced in a gap
    if (piece.mixedInto)
        swap = {.range = {swap.range.start() + swap.newLength, swap.range.end()},
                .newLength = 0,
                .sameSound = true,
                .mixedInto = *piece.mixedInto + offset()};
    if (!whole)
        growBehind(swap);
    _sound->change([&] { setContent(content, {now.start(), now.end(), range.mask()}, undoName); });
    return {};
}

void QMTrack::clear() {
    [[maybe_unused]] const Result<> cleared = clear(_sound->selection()); // without a task, this can't fail
}

void QMTrack::silence() { [[maybe_unused]] const Result<> silenced = silence(_sound->selection()); }

Result<> QMTrack::clear(const QMSoundSelection &range, QMProcessing *task, const QString &name) {
    const QString undoName = name.isEmpty() ? Texts::tr("Delete") : name;
    const QMSoundSelection selection = range.within(_sound->length());
    const QMSoundQuality quality = _sound->quality();
    if (selection.isEmpty())
        return {};
    if (selection.numberSelected(quality.channels()) < quality.channels())
        return silence(selection, task, undoName);
    return replace(selection, QMTrackPiece{QMSoundData(quality)}, undoName);
}

Result<> QMTrack::silence(const QMSoundSelection &range, QMProcessing *task, const QString &undoName) {
    const QMSoundSelection selection = range.within(_sound->length());
    if (selection.isEmpty())
        return {};
    const QMSoundQuality quality = _sound->quality().qualityForSelection(selection);
    return replace(selection, QMTrackPiece{QMSoundData::silence(quality, selection.length())},
                   undoName.isEmpty() ? Texts::tr("Generate Silence") : undoName, task);
}

void QMTrack::removeTime(const QMSoundSelection &range) {
    if (_sound->length() == 0)
        return;
    QMTrackContent content = this->content();
    const std::vector<QMTrackFade> fades =
        fadesAround(content.withoutSplits(), range.within(_sound->length()),
                    QMTrackPiece{QMSoundData(_sound->quality())}, smartEditLength());
    const int64_t place = content.removeTime(range);
    for (const QMTrackFade &fade : fades)
        overwrite(content.data, place + fade.position, fade.data, QMSoundSelection::AllChannels);
    _sound->change([&] { setContent(content, {place, place}, Texts::tr("Delete")); });
}

void QMTrack::crop() {
    _sound->change([&] {
        QMTrackContent content = this->content();
        const QMSoundSelection selection = _sound->selection();
        content.crop(selection);
        setContent(content, {0, content.data.length(), selection.mask()}, Texts::tr("Crop"));
    });
}

/// Converts a piece to the quality of the selected channels.
Result<QMTrackPiece> QMTrack::fitted(const QMTrackPiece &piece, const QMSoundSelection &selection,
                                     QMProcessing *task) const {
    QMSoundQuality quality = _sound->quality().qualityForSelection(selection);
    if (_sound->length() == 0)
        quality = QMSoundQuality(quality.rate(), quality.bytes(), piece.data.quality().channels());
    if (piece.data.quality() == quality)
        return piece;
    const auto converted = QMSound::soundWithData(piece.data)->convertToQuality(quality, task);
    if (!converted)
        return converted.error();
    const double ratio = quality.rate() / piece.data.quality().rate();
    QMTrackPiece fitted = piece;
    fitted.data = (*converted)->data();
    fitted.before = scaledPosition(piece.before, ratio);
    fitted.after = std::min(scaledPosition(piece.after, ratio), fitted.data.length() - fitted.before);
    for (QMTrackContent::Envelope &envelope : fitted.envelopes)
        for (QMVolume &point : envelope.points)
            point.position = scaledPosition(point.position, ratio);
    fitted.markers = QMMarkerList::scaledMarkers(piece.markers, ratio);
    fitted.gaps = scaledGaps(piece.gaps, ratio, fitted.length());
    return fitted;
}

Result<> QMTrack::paste(const QMTrackPiece &piece, QMProcessing *task) {
    return paste(_sound->selection(), piece, task);
}

Result<> QMTrack::paste(const QMSoundSelection &selection, const QMTrackPiece &piece, QMProcessing *task,
                        const QString &undoName) {
    const QMSoundSelection range = selection.forPaste();
    const Result<QMTrackPiece> fitting = fitted(piece, range, task);
    if (!fitting)
        return fitting.error();
    return replace(range, *fitting, undoName.isEmpty() ? Texts::tr("Paste") : undoName, task);
}

void QMTrack::splitClip() { splitClip(_sound->selection()); }

void QMTrack::splitClip(const QMSoundSelection &selection) {
    QMTrackContent split = content();
    split.split(selection.start());
    split.split(selection.end());
    if (split.gaps != gaps()) // false if clips already end there
        change(Texts::tr("Split Clip"), [&](QMTrackContent &content) { content = split; });
}

void QMTrack::mergeClips(const QMGap &gap) {
    const std::vector<QMGap> gaps = this->gaps();
    if (std::ranges::find(gaps, gap) != gaps.end())
        change(Texts::tr("Merge Clip"), [&](QMTrackContent &content) { content.removeGap(gap); });
}

std::shared_ptr<QMTrack> QMTrack::duplicateWithSound(const std::shared_ptr<QMSound> &sound) const {
    auto track = trackForSound(sound);
    track->_metadata->replaceEntriesFromDictionary(_metadata->objects());
    track->setOffset(offset());
    track->_envelopes.clear();
    for (const auto &envelope : _envelopes)
        track->_envelopes.push_back(envelope->copy());
    for (const auto &effect : _effects)
        track->_effects.push_back(effect->copy());
    return track;
}

std::shared_ptr<QMTrack> QMTrack::duplicateTrack() const {
    return duplicateWithSound(QMSound::soundWithData(_sound->data()));
}

/// Keeps points at the same relative positions in their clips when the lengths of clips change.
static QMVolumeList::Points inClips(const QMVolumeList::Points &points, const std::vector<QMClip> &before,
                                    const std::vector<QMClip> &after) {
    QMVolumeList::Points moved;
    auto point = points.begin();
    for (size_t i = 0; i < before.size(); i++) {
        const double ratio =
            double(after[i].length() - 1) / double(std::max<int64_t>(before[i].length() - 1, 1));
        for (; point != points.end() && point->position < before[i].end; ++point)
            if (point->position >= before[i].start && after[i].length() > 0)
                moved.push_back({after[i].start + scaledPosition(point->position - before[i].start, ratio),
                                 point->volume});
    }
    return moved;
}

Result<std::shared_ptr<QMTrack>> QMTrack::convertToQuality(const QMSoundQuality &quality,
                                                           QMProcessing *task) {
    if (quality == _sound->quality())
        return shared_from_this();
    const auto sound = _sound->convertToQuality(quality, task);
    if (!sound)
        return sound.error();
    const double ratio = quality.rate() / _sound->quality().rate();
    const QMTrackContent before = content();
    QMTrackContent after{(*sound)->data(), scaledGaps(before.gaps, ratio, (*sound)->length())};
    for (const QMGap &gap : after.gaps) // Converting the rate lets the ends of clips ring into the gaps.
        after.data = after.data.replaced(gap.position, gap.end(), QMSoundData::silence(quality, gap.length));
    const auto track = duplicateWithSound(QMSound::soundWithData(after.data));
    track->_metadata->setValue("QMGapsList", toList(after.gaps));
    track->setOffset(scaledPosition(before.offset, ratio));
    for (const auto &envelope : track->_envelopes)
        envelope->replaceVolumesWith(inClips(envelope->volumes(), before.clips(), after.clips()));
    return track;
}

std::shared_ptr<QMTrack> markerTrack(const std::vector<std::shared_ptr<QMTrack>> &tracks,
                                     const std::shared_ptr<const void> &edited) {
    const auto place = [&](const auto &track) {
        return std::pair(track->sound()->length() == 0 && track != edited, track->offset());
    };
    const auto first = std::ranges::min_element(tracks.rbegin(), tracks.rend(), {}, place);
    return first == tracks.rend() ? nullptr : *first;
}
