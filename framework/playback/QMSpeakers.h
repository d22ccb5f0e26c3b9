#pragma once

/// The output channels on which the left and the right side of a track are played. They may be the same.
struct QMSpeakers {
    int left;
    int right;
    bool operator==(const QMSpeakers &) const = default;

    /// Returns the speakers for a track's "type". For a sound of one channel, it means a single speaker or a
    /// pair; for others, front or back. Speakers that are missing in a layout with few outputs are replaced
    /// by the front ones.
    static QMSpeakers forType(int type, int channels, int outputs);
};
