#pragma once

#include "framework/playback/QMMixerPlayer.h"
#include "tests/support/FakeDevices.h"
#include "tests/support/Samples.h"

#include <thread>

/// Runs a player for some time, while the main thread does nothing else. Time passes no faster than the disk
/// is read.
inline void run(FakeDevices &devices, const QMOutputPlayer &player, double seconds) {
    for (double done = 0; done < seconds; done += 0.1) {
        while (!player.isFilled())
            std::this_thread::sleep_for(std::chrono::microseconds(100));
        devices.run(std::min(0.1, seconds - done));
    }
}

inline void stop(FakeDevices &devices, QMPlayer &player) {
    devices.runWhile([&] { player.stop(); });
}

/// Returns a sound in which each sample is its own position, from 0 to 1.
inline std::shared_ptr<QMTrack> ramp(int64_t frames, double rate = 48000) {
    std::vector<float> samples;
    for (int64_t i = 0; i < frames; i++)
        samples.push_back(float(i) / float(frames));
    return trackOf(dataOf(samples, 1, rate));
}

inline std::shared_ptr<QMMixerPlayer> playerOf(const std::vector<std::shared_ptr<QMTrack>> &tracks,
                                               const QMSoundSelection &range, bool loops = false) {
    const auto player = std::make_shared<QMMixerPlayer>();
    player->setTracks(tracks, tracks.back()->sound()->quality().rate());
    player->setRange(range, loops);
    return player;
}
