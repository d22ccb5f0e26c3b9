#pragma once

#include "framework/model/QMMarker.h"
#include "platform/base/KeyedArchive.h"

#include <memory>
#include <optional>
#include <vector>

class QMSoundSelection;
class QMUndoManager;
struct QMTrackSwap;

/// The markers of a document, in their order. Changes can be undone. The main thread's.
class QMMarkerList : public platform::Archivable, public std::enable_shared_from_this<QMMarkerList> {
public:
    using Markers = std::vector<QMMarker>;
    static constexpr const char *Changed = "QMChangeMarkers"; ///< a notice that it posts

    explicit QMMarkerList(Markers markers = {});
    explicit QMMarkerList(const platform::ArchiveDecoder &decoder);

    const Markers &markers() const { return *_markers; }
    /// With a position in the range, both ends included.
    Markers markersFrom(int64_t from, int64_t to) const;
    std::optional<QMMarker> markerBefore(int64_t position) const;
    std::optional<QMMarker> markerAfter(int64_t position) const;
    /// A new one for this place, not yet in the list: it goes on counting from the marker before it, and
    /// begins at 01 where there is none.
    QMMarker markerAt(int64_t position) const;

    void replaceMarkersWith(const Markers &markers);
    void replaceMarkers(const Markers &old, const Markers &markers);
    void replaceMarker(const QMMarker &old, const QMMarker &marker);
    void addMarkers(const Markers &markers);
    void addMarker(const QMMarker &marker);
    void removeMarkers(const Markers &markers);
    void removeMarker(const QMMarker &marker);
    /// Makes room of the range's length at its start, and puts in these, whose positions count from there.
    void insertMarkers(const Markers &markers, const QMSoundSelection &range);
    /// Takes the range out, with its markers.
    void clearMarkers(const QMSoundSelection &range);
    /// Keeps markers with the sound they are at when a track's edit moves it. Those of a range that got
    /// another length, or other markers, go, or stay, as far apart as it wants.
    void follow(const QMTrackSwap &swap, bool keepsReplaced);

    /// For a sound that gets another rate: see scaledPosition().
    static Markers scaledMarkers(Markers markers, double ratio);

    void setUndoManager(const std::weak_ptr<QMUndoManager> &manager) { _manager = manager; }

    QStringList archivedClasses() const override;
    void encode(platform::ArchiveEncoder &encoder) const override;
    /// For the archives that hold markers.
    static platform::ArchiveDecoders decoders();
    /// Markers in an archive, without a list around them.
    static QVariantList archivedMarkers(const Markers &markers);
    static Markers markersFromArchive(const QVariantList &archived);

private:
    void change(Markers markers, const char *action);
    void exchange(const Markers &old, Markers brought, const QMSoundSelection &range);

    std::shared_ptr<const Markers> _markers;
    std::weak_ptr<QMUndoManager> _manager;
};
