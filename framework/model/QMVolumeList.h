#pragma once

#include "platform/base/KeyedArchive.h"

#include <cstdint>
#include <memory>
#include <mutex>
#include <vector>

class QMSoundSelection;
class QMUndoManager;

/// A point of an envelope.
struct QMVolume {
    int64_t position = 0;
    float volume = 1;
    bool operator==(const QMVolume &) const = default;
};

/// What an envelope is for, the range of its values, and what holds without points. This one is for the
/// volume.
struct QMEnvelopeKind {
    enum Type { Volume = 0, Panning = 1 };
    int type = Volume;
    QString identifier = QStringLiteral("Volume");
    float min = 0;
    float max = 2;
    float standard = 1;

    static QMEnvelopeKind panning() { return {Panning, QStringLiteral("Panning"), -0.5F, 0.5F, 0}; }
    bool operator==(const QMEnvelopeKind &) const = default;
};

/// An envelope: a value that changes over the length of a sound, in straight lines from point to point.
/// Points are kept in their order, and each has a place of its own.
///
/// Any thread may look up values; what a document shows is changed on the main thread, undoably.
class QMVolumeList : public platform::Archivable, public std::enable_shared_from_this<QMVolumeList> {
public:
    using Points = std::vector<QMVolume>;
    static constexpr const char *Changed = "QMChangeVolumes"; ///< a notice that it posts

    explicit QMVolumeList(const QMEnvelopeKind &kind = {}, const Points &points = {});
    explicit QMVolumeList(const platform::ArchiveDecoder &decoder);
    /// With the standard value at both ends of a sound.
    static std::shared_ptr<QMVolumeList> flat(const QMEnvelopeKind &kind, int64_t length);
    /// The same points and range, not undoable.
    std::shared_ptr<QMVolumeList> copy() const;

    const QMEnvelopeKind &kind() const { return _kind; }
    int type() const { return _kind.type; }
    Points volumes() const;
    /// It changes nothing that could be heard.
    bool listIsTrivial() const;
    float volumeAt(int64_t frame) const;
    /// The points in a range, with one at each end so that they draw the same curve by themselves.
    Points volumesWithEnds(const QMSoundSelection &range) const;

    /// The one way in which points change.
    void replaceVolumesWith(const Points &points);
    /// A place that has a point keeps it.
    void addVolume(const QMVolume &volume);
    void removeVolume(const QMVolume &volume);
    void replaceVolume(const QMVolume &old, const QMVolume &volume);

    void setUndoManager(const std::weak_ptr<QMUndoManager> &manager) { _manager = manager; }

    QStringList archivedClasses() const override;
    void encode(platform::ArchiveEncoder &encoder) const override;
    /// For the archives that hold envelopes.
    static platform::ArchiveDecoders decoders();

private:
    std::shared_ptr<const Points> points() const; ///< never change: a copy takes no time
    void change(const Points &points, const char *action);

    const QMEnvelopeKind _kind;
    std::weak_ptr<QMUndoManager> _manager;
    mutable std::mutex _mutex; // guards the points
    std::shared_ptr<const Points> _points;
};

/// The value of a curve at a frame; between two points of one place, their mean.
float valueOfCurve(const QMVolumeList::Points &points, int64_t frame, float standard);
