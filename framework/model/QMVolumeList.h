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

/// The purpose of an envelope, the range of its values, and the value to use without points. The default is
/// an envelope for the volume.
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

/// An envelope: a value that changes over time, with straight lines between points. The points are sorted,
/// and no two have the same position.
///
/// Any thread may read values. The envelopes of a document are changed on the main thread, and changes can be
/// undone.
class QMVolumeList : public platform::Archivable, public std::enable_shared_from_this<QMVolumeList> {
public:
    using Points = std::vector<QMVolume>;
    static constexpr const char *Changed = "QMChangeVolumes"; ///< a notice that this class posts

    explicit QMVolumeList(const QMEnvelopeKind &kind = {}, const Points &points = {});
    explicit QMVolumeList(const platform::ArchiveDecoder &decoder);
    /// Returns an envelope with the standard value at both ends of a sound.
    static std::shared_ptr<QMVolumeList> flat(const QMEnvelopeKind &kind, int64_t length);
    /// Returns an envelope with the same points and kind, whose changes can't be undone.
    std::shared_ptr<QMVolumeList> copy() const;

    const QMEnvelopeKind &kind() const { return _kind; }
    int type() const { return _kind.type; }
    Points volumes() const;
    /// Returns true if the envelope has no audible effect.
    bool listIsTrivial() const;
    float volumeAt(int64_t frame) const;
    /// Returns the points in a range, with additional ones at both ends, so that they describe the same curve
    /// alone.
    Points volumesWithEnds(const QMSoundSelection &range) const;

    /// Replaces all points. All other changes use this function.
    void replaceVolumesWith(const Points &points);
    /// Adds a point, unless there is one at that position already.
    void addVolume(const QMVolume &volume);
    void removeVolume(const QMVolume &volume);
    void replaceVolume(const QMVolume &old, const QMVolume &volume);

    void setUndoManager(const std::weak_ptr<QMUndoManager> &manager) { _manager = manager; }

    QStringList archivedClasses() const override;
    void encode(platform::ArchiveEncoder &encoder) const override;
    /// Returns the decoders for archives that contain envelopes.
    static platform::ArchiveDecoders decoders();

private:
    /// Points in this list never change, so copying the pointer is enough.
    std::shared_ptr<const Points> points() const;
    void change(const Points &points, const char *action);

    const QMEnvelopeKind _kind;
    std::weak_ptr<QMUndoManager> _manager;
    mutable std::mutex _mutex; // guards _points
    std::shared_ptr<const Points> _points;
};

/// Returns the value of a curve at a frame. Between two points at the same position, it is their mean.
float valueOfCurve(const QMVolumeList::Points &points, int64_t frame, float standard);
