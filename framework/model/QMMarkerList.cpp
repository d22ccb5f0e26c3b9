#include "framework/model/QMMarkerList.h"

#include "framework/model/QMTrackContent.h"
#include "framework/services/QMUndoManager.h"
#include "platform/events/Notifications.h"
#include "platform/system/UserDefaults.h"

#include <QCoreApplication>
#include <algorithm>

using Markers = QMMarkerList::Markers;

namespace {

/// A marker in the form of archives.
class ArchivedMarker : public platform::Archivable {
public:
    explicit ArchivedMarker(const QMMarker &marker) : marker(marker) {}
    explicit ArchivedMarker(const platform::ArchiveDecoder &decoder) :
        marker{decoder.value("QMName").toString(), decoder.value("QMPos").toLongLong(),
               decoder.value("QMColor").toInt(), decoder.value("QMLength").toLongLong(),
               decoder.value("QMNotes").toMap()} {}

    QStringList archivedClasses() const override { return {"QMMarker", "NSObject"}; }
    void encode(platform::ArchiveEncoder &encoder) const override {
        encoder.setObject("QMName", marker.name);
        encoder.setInteger("QMPos", marker.position);
        encoder.setInteger("QMColor", marker.colorIndex);
        if (marker.length)
            encoder.setInteger("QMLength", marker.length);
        if (!marker.notes.isEmpty())
            encoder.setObject("QMNotes", marker.notes);
    }

    const QMMarker marker;
};

bool inOrder(const QMMarker &a, const QMMarker &b) { return a.position < b.position; }

Markers::const_iterator firstFrom(const Markers &markers, int64_t position) {
    return std::partition_point(markers.begin(), markers.end(),
                                [=](const QMMarker &marker) { return marker.position < position; });
}

void sort(Markers &markers) {
    if (!std::is_sorted(markers.begin(), markers.end(), inOrder))
        std::stable_sort(markers.begin(), markers.end(), inOrder);
}

/// Moves both ends of a marker's region separately.
template <class Moved> void relocate(QMMarker &marker, const Moved &moved) {
    const int64_t end = marker.position + marker.length;
    marker.position = moved(marker.position);
    if (marker.length)
        marker.length = std::max<int64_t>(moved(end - 1) + 1 - marker.position, 0);
}

void scale(QMMarker &marker, double ratio) {
    marker.position = scaledPosition(marker.position, ratio);
    marker.length = scaledPosition(marker.length, ratio);
}

} // namespace

QMMarkerList::QMMarkerList(Markers markers) {
    sort(markers);
    _markers = std::make_shared<const Markers>(std::move(markers));
}

Markers QMMarkerList::markersFrom(int64_t from, int64_t to) const {
    const auto first = firstFrom(*_markers, from);
    return Markers(first, std::max(first, firstFrom(*_markers, to + 1)));
}

std::optional<QMMarker> QMMarkerList::markerBefore(int64_t position) const {
    const auto next = firstFrom(*_markers, position);
    if (next == _markers->begin() || (next - 1)->position < 0)
        return {};
    return *(next - 1);
}

std::optional<QMMarker> QMMarkerList::markerAfter(int64_t position) const {
    const auto next = firstFrom(*_markers, position + 1);
    if (next == _markers->end())
        return {};
    return *next;
}

QMMarker QMMarkerList::markerAt(int64_t position) const {
    if (std::optional<QMMarker> before = markerBefore(position)) {
        if (const auto earlier = markerBefore(before->position - 1))
            before->colorIndex = earlier->colorIndex;
        before->save();
    } else {
        platform::UserDefaults &defaults = platform::UserDefaults::standard();
        QVariantMap last = defaults.value("QMMarkerName").toMap();
        if (!last.isEmpty()) {
            last["index"] = 0;
            defaults.setValue("QMMarkerName", last);
        }
    }
    return QMMarker::markerAt(position);
}

void QMMarkerList::change(Markers markers, const char *action) {
    sort(markers);
    if (markers == *_markers)
        return;
    const auto before = _markers;
    _markers = std::make_shared<const Markers>(std::move(markers));
    if (const auto manager = _manager.lock()) {
        manager->addForMetadata(
            [self = shared_from_this(), before, action] { self->change(*before, action); });
        if (action)
            manager->setName(QCoreApplication::translate("QMMarkerList", action));
    }
    platform::Notifications::post(Changed, shared_from_this());
}

void QMMarkerList::replaceMarkersWith(const Markers &markers) {
    change(markers, QT_TRANSLATE_NOOP("QMMarkerList", "Modify Markers"));
}

/// Returns the list without some markers. Each of them removes one of several equal markers.
static Markers without(const Markers &all, Markers some) {
    sort(some);
    std::vector<bool> taken(some.size());
    const auto take = [&](const QMMarker &marker) {
        for (auto other = firstFrom(some, marker.position);
             other != some.end() && other->position == marker.position; ++other) {
            const auto index = size_t(other - some.begin());
            if (!taken[index] && *other == marker)
                return bool(taken[index] = true);
        }
        return false;
    };
    Markers rest;
    std::copy_if(all.begin(), all.end(), std::back_inserter(rest),
                 [&](const QMMarker &marker) { return !take(marker); });
    return rest;
}

/// Returns the list with additional markers, in order.
static Markers with(Markers all, Markers some) {
    sort(some);
    const auto middle = all.insert(all.end(), some.begin(), some.end());
    std::inplace_merge(all.begin(), middle, all.end(), inOrder);
    return all;
}

void QMMarkerList::replaceMarkers(const Markers &old, const Markers &markers) {
    change(with(without(*_markers, old), markers), QT_TRANSLATE_NOOP("QMMarkerList", "Modify Markers"));
}

void QMMarkerList::replaceMarker(const QMMarker &old, const QMMarker &marker) {
    change(with(without(*_markers, {old}), {marker}), QT_TRANSLATE_NOOP("QMMarkerList", "Modify Marker"));
}

void QMMarkerList::addMarkers(const Markers &markers) {
    change(with(*_markers, markers), QT_TRANSLATE_NOOP("QMMarkerList", "Add Markers"));
}

void QMMarkerList::addMarker(const QMMarker &marker) {
    if (std::find(_markers->begin(), _markers->end(), marker) == _markers->end())
        change(with(*_markers, {marker}), QT_TRANSLATE_NOOP("QMMarkerList", "Add Marker"));
}

void QMMarkerList::removeMarkers(const Markers &markers) {
    change(without(*_markers, markers), markers.size() == 1
                                            ? QT_TRANSLATE_NOOP("QMMarkerList", "Remove Marker")
                                            : QT_TRANSLATE_NOOP("QMMarkerList", "Remove Markers"));
}

void QMMarkerList::removeMarker(const QMMarker &marker) { removeMarkers({marker}); }

Markers QMMarkerList::scaledMarkers(Markers markers, double ratio) {
    for (QMMarker &marker : markers)
        scale(marker, ratio);
    return markers;
}

void QMMarkerList::insertMarkers(const Markers &markers, const QMSoundSelection &range) {
    Markers changed = *_markers;
    for (QMMarker &marker : changed)
        relocate(marker,
                 [&](int64_t place) { return place < range.start() ? place : place + range.length(); });
    Markers moved = markers;
    for (QMMarker &marker : moved)
        marker.position += range.start();
    change(with(std::move(changed), std::move(moved)), nullptr);
}

void QMMarkerList::clearMarkers(const QMSoundSelection &range) {
    Markers changed;
    for (QMMarker marker : *_markers) {
        if (marker.position >= range.start() && marker.position < range.end())
            continue;
        relocate(marker, [&](int64_t place) {
            return place >= range.end() ? place - range.length() : std::min(place, range.start() - 1);
        });
        changed.push_back(marker);
    }
    change(std::move(changed), nullptr);
}

/// Moves the markers from a position on. An edit before a gap has moved them the other way.
void QMMarkerList::moveFrom(int64_t position, int64_t frames) {
    Markers changed = *_markers;
    for (QMMarker &marker : changed)
        relocate(marker, [=](int64_t place) { return place < position ? place : place + frames; });
    change(std::move(changed), nullptr);
}

/// Replaces markers by those of the new sound, if no sound has moved. Those that another track has at the
/// same places don't get a double.
void QMMarkerList::exchange(Markers old, Markers brought, const QMSoundSelection &range) {
    for (QMMarker &marker : brought)
        marker.position += range.start();
    old.insert(old.end(), brought.begin(), brought.end());
    replaceMarkers(old, brought);
}

/// Returns the markers right behind the replaced range that come back at the end of the new sound.
static Markers endsOf(const QMTrackSwap &swap, Markers behind) {
    std::erase_if(behind, [&](QMMarker marker) {
        marker.position = swap.newLength;
        return std::ranges::find(swap.markers, marker) == swap.markers.end();
    });
    return behind;
}

void QMMarkerList::follow(const QMTrackSwap &swap, bool keepsReplaced) {
    const QMSoundSelection &range = swap.range;
    if (swap.isGap)
        return moveFrom(range.start(), swap.newLength - range.length());
    change(without(*_markers, endsOf(swap, markersFrom(range.end(), range.end()))), nullptr);
    if (swap.newLength == range.length() || swap.wasEmpty) {
        const bool stay = keepsReplaced || swap.sameSound || swap.markers.empty();
        Markers old = stay ? Markers() : markersFrom(range.start(), range.end() - 1);
        return exchange(std::move(old), swap.markers, range);
    }
    Markers inside = markersFrom(range.start(), range.end() - 1);
    for (QMMarker &marker : inside)
        marker.position -= range.start();
    if (swap.newLength == 0) {
        clearMarkers(range);
        return swap.mixedInto ? insertMarkers(inside, {*swap.mixedInto, *swap.mixedInto}) : void();
    }
    const double ratio = double(swap.newLength) / double(std::max<int64_t>(range.length(), 1));
    inside = keepsReplaced || swap.sameSound ? scaledMarkers(inside, ratio) : Markers();
    inside.insert(inside.end(), swap.markers.begin(), swap.markers.end());
    clearMarkers(range);
    insertMarkers(inside, {range.start(), range.start() + swap.newLength});
}

QStringList QMMarkerList::archivedClasses() const { return {"QMMarkerList", "NSObject"}; }

QVariantList QMMarkerList::archivedMarkers(const Markers &markers) {
    QVariantList archived;
    for (const QMMarker &marker : markers)
        archived.push_back(platform::archivedValue(std::make_shared<ArchivedMarker>(marker)));
    return archived;
}

Markers QMMarkerList::markersFromArchive(const QVariantList &archived) {
    Markers markers;
    for (const QVariant &value : archived)
        if (const auto marker = platform::archivedObject<ArchivedMarker>(value))
            markers.push_back(marker->marker);
    return markers;
}

void QMMarkerList::encode(platform::ArchiveEncoder &encoder) const {
    if (!_markers->empty())
        encoder.setObject("QMMarkerArray", archivedMarkers(*_markers));
}

QMMarkerList::QMMarkerList(const platform::ArchiveDecoder &decoder) :
    QMMarkerList(markersFromArchive(decoder.value("QMMarkerArray").toList())) {}

platform::ArchiveDecoders QMMarkerList::decoders() {
    return {{"QMMarkerList", platform::decodeObject<QMMarkerList>},
            {"QMMarker", platform::decodeObject<ArchivedMarker>}};
}
