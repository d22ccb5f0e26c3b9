#pragma once

/// Where a track is heard: the output channels that its left and its right side go to. They may be the same.
struct QMSpeakers {
    int left;
    int right;
    bool operator==(const QMSpeakers &) const = default;

    /// By the track's "type", which means a single speaker or a pair for a sound of one channel, and front or
    /// back for others. What a layout with few outputs lacks is heard in front.
    static QMSpeakers forType(int type, int channels, int outputs);
};
