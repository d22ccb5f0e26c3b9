#pragma once

#include "framework/model/QMMarker.h"
#include "platform/base/KeyedArchive.h"

#include <memory>
#include <optional>
#include <vector>

class QMSoundSelection;
class QMUndoManager;
struct QMTrackSwap;

/// The markers of a document, sorted by position. Changes can be undone. Main thread only.
class QMMarkerList : public platform::Archivable, public std::enable_shared_from_this<QMMarkerList> {
public:
    using Markers = std::vector<QMMarker>;
    static constexpr const char *Changed = "QMChangeMarkers"; ///< a notice that the list posts

    explicit QMMarkerList(Markers markers = {});
    explicit QMMarkerList(const platform::ArchiveDecoder &decoder);

    const Markers &markers() const { return *_markers; }
    /// Returns the markers with a position in the range, including both ends.
    Markers markersFrom(int64_t from, int64_t to) const;
    std::optional<QMMarker> markerBefore(int64_t position) const;
    std::optional<QMMarker> markerAfter(int64_t position) const;
    /// Returns a new marker for a position without adding it to the list. Its name continues that of the
    /// marker before it; without one it begins at 01.
    QMMarker markerAt(int64_t position) const;

    void replaceMarkersWith(const Markers &markers);
    void replaceMarkers(const Markers &old, const Markers &markers);
    void replaceMarker(const QMMarker &old, const QMMarker &marker);
    void addMarkers(const Markers &markers);
    void addMarker(const QMMarker &marker);
    void removeMarkers(const Markers &markers);
    void removeMarker(const QMMarker &marker);
    /// Inserts markers, whose positions count from the start of the range. Later ones are moved by the length
    /// of the range.
    void insertMarkers(const Markers &markers, const QMSoundSelection &range);
    /// Removes the markers in a range, and moves later ones back by its length.
    void clearMarkers(const QMSoundSelection &range);
    /// Moves the markers together with the sound when a track is edited. If the length of the replaced range
    /// changes, its markers are scaled if keepsReplaced is true or the sound is the same, and otherwise
    /// removed. Markers that came with the new sound are added.
    void follow(const QMTrackSwap &swap, bool keepsReplaced);

    /// Returns markers for a sound that gets another rate: see scaledPosition().
    static Markers scaledMarkers(Markers markers, double ratio);

    void setUndoManager(const std::weak_ptr<QMUndoManager> &manager) { _manager = manager; }

    QStringList archivedClasses() const override;
    void encode(platform::ArchiveEncoder &encoder) const override;
    /// Returns the decoders for archives that contain markers.
    static platform::ArchiveDecoders decoders();
    /// Both convert markers to and from archived values, without a list object around them.
    static QVariantList archivedMarkers(const Markers &markers);
    static Markers markersFromArchive(const QVariantList &archived);

private:
    void change(Markers markers, const char *action);
    void moveFrom(int64_t position, int64_t frames);
    void exchange(Markers old, Markers brought, const QMSoundSelection &range);

    std::shared_ptr<const Markers> _markers;
    std::weak_ptr<QMUndoManager> _manager;
};
