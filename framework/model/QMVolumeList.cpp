#include "framework/model/QMVolumeList.h"

#include "framework/model/QMSoundSelection.h"
#include "framework/services/QMUndoManager.h"
#include "platform/events/Notifications.h"

#include <QCoreApplication>
#include <algorithm>
#include <cmath>
#include <utility>

using Points = QMVolumeList::Points;

namespace {

/// A point in the form of archives.
class ArchivedVolume : public platform::Archivable {
public:
    explicit ArchivedVolume(const QMVolume &volume) : volume(volume) {}
    explicit ArchivedVolume(const platform::ArchiveDecoder &decoder) :
        volume{decoder.value("QMPos").toLongLong(), decoder.value("QMVolume").toFloat()} {}

    QStringList archivedClasses() const override { return {"QMVolume", "NSObject"}; }
    void encode(platform::ArchiveEncoder &encoder) const override {
        encoder.setInteger("QMPos", volume.position);
        encoder.setFloat("QMVolume", volume.volume);
    }

    const QMVolume volume;
};

bool isBefore(const QMVolume &volume, int64_t position) { return volume.position < position; }

} // namespace

float valueOfCurve(const Points &points, int64_t frame, float standard) {
    if (points.empty())
        return standard;
    const auto after = std::lower_bound(points.begin(), points.end(), frame, isBefore);
    if (after == points.end())
        return points.back().volume;
    if (after == points.begin() || after->position == frame)
        return after->volume;
    const QMVolume &before = *(after - 1);
    const double weight = double(frame - before.position) / double(after->position - before.position);
    return float(weight * double(after->volume) + (1 - weight) * double(before.volume));
}

/// Sorts points. Several points at one position are replaced by their mean.
static Points inOrder(Points points) {
    const auto lower = [](const QMVolume &a, const QMVolume &b) { return a.position < b.position; };
    if (!std::is_sorted(points.begin(), points.end(), lower))
        std::stable_sort(points.begin(), points.end(), lower);
    Points ordered;
    for (auto first = points.begin(); first != points.end();) {
        const auto last = std::find_if(
            first, points.end(), [&](const QMVolume &other) { return other.position != first->position; });
        double sum = 0;
        for (auto point = first; point != last; ++point)
            sum += double(point->volume);
        ordered.push_back(
            {first->position, last - first == 1 ? first->volume : float(sum / double(last - first))});
        first = last;
    }
    return ordered;
}

QMVolumeList::QMVolumeList(const QMEnvelopeKind &kind, const Points &points) :
    _kind(kind), _points(std::make_shared<const Points>(inOrder(points))) {}

std::shared_ptr<QMVolumeList> QMVolumeList::flat(const QMEnvelopeKind &kind, int64_t length) {
    Points points;
    if (length > 0)
        points.push_back({0, kind.standard});
    if (length > 1)
        points.push_back({length - 1, kind.standard});
    return std::make_shared<QMVolumeList>(kind, points);
}

std::shared_ptr<QMVolumeList> QMVolumeList::copy() const {
    return std::make_shared<QMVolumeList>(_kind, volumes());
}

std::shared_ptr<const Points> QMVolumeList::points() const {
    const std::lock_guard lock(_mutex);
    return _points;
}

Points QMVolumeList::volumes() const { return *points(); }

bool QMVolumeList::listIsTrivial() const {
    return std::ranges::all_of(*points(), [this](const QMVolume &point) {
        return std::abs(point.volume - _kind.standard) <= 0.00001F;
    });
}

float QMVolumeList::volumeAt(int64_t frame) const { return valueOfCurve(*points(), frame, _kind.standard); }

Points QMVolumeList::volumesWithEnds(const QMSoundSelection &range) const {
    if (range.isEmpty())
        return {{range.center(), volumeAt(range.center())}};
    const auto all = this->points();
    const auto first = std::lower_bound(all->begin(), all->end(), range.start(), isBefore);
    const auto last = std::lower_bound(first, all->end(), range.end(), isBefore);
    Points points(first, last);
    const auto value = [&](int64_t frame) { return valueOfCurve(*all, frame, _kind.standard); };
    if (points.empty() || points.front().position > range.start())
        points.insert(points.begin(), {range.start(), value(range.start())});
    if (points.back().position < range.end() - 1)
        points.push_back({range.end() - 1, value(range.end() - 1)});
    return points;
}

void QMVolumeList::change(const Points &points, const char *action) {
    auto next = std::make_shared<const Points>(inOrder(points));
    {
        const std::lock_guard lock(_mutex);
        if (*next == *_points)
            return;
        _points.swap(next);
    }
    if (const auto manager = _manager.lock()) {
        manager->add([self = shared_from_this(), before = next, action] { self->change(*before, action); });
        manager->setName(QCoreApplication::translate("QMVolumeList", action));
    }
    platform::Notifications::post(Changed, shared_from_this());
}

/// Returns the name of an edit for a volume, a panning or another envelope.
static const char *actionName(int type, const char *const (&names)[3]) {
    return names[std::clamp(type, 0, 2)];
}

void QMVolumeList::replaceVolumesWith(const Points &points) {
    static const char *const names[] = {QT_TRANSLATE_NOOP("QMVolumeList", "Modify Volumes"),
                                        QT_TRANSLATE_NOOP("QMVolumeList", "Modify Panning Controls"),
                                        QT_TRANSLATE_NOOP("QMVolumeList", "Modify Envelope Controls")};
    change(points, actionName(type(), names));
}

void QMVolumeList::addVolume(const QMVolume &volume) {
    static const char *const names[] = {QT_TRANSLATE_NOOP("QMVolumeList", "Add Volume"),
                                        QT_TRANSLATE_NOOP("QMVolumeList", "Add Panning Control"),
                                        QT_TRANSLATE_NOOP("QMVolumeList", "Add Envelope Control")};
    Points points = volumes();
    const auto place = std::lower_bound(points.begin(), points.end(), volume.position, isBefore);
    if (place != points.end() && place->position == volume.position)
        return;
    points.insert(place, volume);
    change(points, actionName(type(), names));
}

void QMVolumeList::removeVolume(const QMVolume &volume) {
    static const char *const names[] = {QT_TRANSLATE_NOOP("QMVolumeList", "Remove Volume"),
                                        QT_TRANSLATE_NOOP("QMVolumeList", "Remove Panning Control"),
                                        QT_TRANSLATE_NOOP("QMVolumeList", "Remove Envelope Control")};
    Points points = volumes();
    std::erase(points, volume);
    change(points, actionName(type(), names));
}

void QMVolumeList::replaceVolume(const QMVolume &old, const QMVolume &volume) {
    static const char *const names[] = {QT_TRANSLATE_NOOP("QMVolumeList", "Modify Volume"),
                                        QT_TRANSLATE_NOOP("QMVolumeList", "Modify Panning Control"),
                                        QT_TRANSLATE_NOOP("QMVolumeList", "Modify Envelope Control")};
    Points points = volumes();
    std::erase(points, old);
    points.push_back(volume);
    change(points, actionName(type(), names));
}

QStringList QMVolumeList::archivedClasses() const { return {"QMVolumeList", "NSObject"}; }

void QMVolumeList::encode(platform::ArchiveEncoder &encoder) const {
    QVariantList points;
    for (const QMVolume &volume : volumes())
        points.push_back(platform::archivedValue(std::make_shared<ArchivedVolume>(volume)));
    if (!points.empty())
        encoder.setObject("QMVolumeArray", points);
    encoder.setObject("QMEnvelopeDescription", _kind.identifier);
    encoder.setInteger("QMEnvelopeType", _kind.type);
    encoder.setFloat("QMMinValue", _kind.min);
    encoder.setFloat("QMMaxValue", _kind.max);
    encoder.setFloat("QMDefaultValue", _kind.standard);
}

static QMEnvelopeKind readKind(const platform::ArchiveDecoder &decoder) {
    QMEnvelopeKind kind;
    if (const QVariant value = decoder.value("QMEnvelopeDescription"); value.isValid())
        kind.identifier = value.toString();
    if (const QVariant value = decoder.value("QMEnvelopeType"); value.isValid())
        kind.type = value.toInt();
    if (const QVariant value = decoder.value("QMMinValue"); value.isValid())
        kind.min = value.toFloat();
    if (const QVariant value = decoder.value("QMMaxValue"); value.isValid())
        kind.max = value.toFloat();
    if (const QVariant value = decoder.value("QMDefaultValue"); value.isValid())
        kind.standard = value.toFloat();
    return kind;
}

static Points readPoints(const platform::ArchiveDecoder &decoder) {
    Points points;
    for (const QVariant &value : decoder.value("QMVolumeArray").toList())
        if (const auto point = platform::archivedObject<ArchivedVolume>(value);
            point && std::isfinite(point->volume.volume))
            points.push_back(point->volume);
    return points;
}

QMVolumeList::QMVolumeList(const platform::ArchiveDecoder &decoder) :
    QMVolumeList(readKind(decoder), readPoints(decoder)) {}

platform::ArchiveDecoders QMVolumeList::decoders() {
    return {{"QMVolumeList", platform::decodeObject<QMVolumeList>},
            {"QMVolume", platform::decodeObject<ArchivedVolume>}};
}
