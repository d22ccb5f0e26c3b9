#include "app/burning/DiscCheck.h"

#include <gtest/gtest.h>
#include <random>

namespace {

using Frames = std::vector<DiscFrame>;
constexpr int64_t Sector = DiscLayout::SectorFrames, Pause = 150 * Sector;

/// Returns the frames as a drive reads them: two tracks with a pause between them, and late by a shift.
Frames readFrom(const Frames &sound, int64_t split, int64_t shift) {
    Frames disc(sound.begin(), sound.begin() + split);
    disc.resize(size_t(split + Pause));
    disc.insert(disc.end(), sound.begin() + split, sound.end());
    const size_t length = disc.size();
    if (shift > 0)
        disc.insert(disc.begin(), size_t(shift), DiscFrame{});
    else
        disc.erase(disc.begin(), disc.begin() - shift);
    disc.resize(length);
    for (DiscFrame &frame : disc)
        frame.bytes = {frame.bytes[1], frame.bytes[0], frame.bytes[3], frame.bytes[2]};
    return disc;
}

struct DiscCheck : testing::Test {
    DiscCheck() {
        std::mt19937 random(1);
        for (DiscFrame &frame : noise)
            for (uint8_t &byte : frame.bytes)
                byte = uint8_t(random());
        for (size_t i = 0; i < tone.size(); i++)
            tone[i].bytes = {uint8_t(i % 100), 1, uint8_t(i % 100), 2};
    }
    static bool isSame(const Frames &sound, const Frames &read, int64_t silence = 0) {
        const std::span<const DiscFrame> all(sound);
        return isSameDisc({{0, all.first(Split)}, {Split + Pause, all.subspan(Split)}}, read, silence);
    }

    static constexpr size_t Split = 400 * Sector;
    Frames noise = Frames(Split * 2), tone = noise;
};

TEST_F(DiscCheck, FindsNoFaultInHowADriveShiftsAllOfIt) {
    for (const Frames *sound : {&noise, &tone})
        for (const int64_t shift : {0, 1, 667, 2900, -6, -1164})
            EXPECT_TRUE(isSame(*sound, readFrom(*sound, Split, shift))) << shift;
    const Frames silence(Split * 2);
    EXPECT_TRUE(isSame(silence, readFrom(silence, Split, 30)));
}

TEST_F(DiscCheck, DoesntMindSilenceBeforeTheFirstTrack) {
    Frames read = readFrom(noise, Split, 102);
    EXPECT_TRUE(isSame(noise, read, 75 * Sector));
    read.insert(read.begin(), 75 * Sector, DiscFrame{});
    EXPECT_TRUE(isSame(noise, read, 75 * Sector));
    EXPECT_FALSE(isSame(noise, read));
}

TEST_F(DiscCheck, FindsEachFault) {
    for (const Frames *sound : {&noise, &tone}) {
        const Frames good = readFrom(*sound, Split, 667);
        for (const size_t place : {size_t(700), Split / 3, Split + Pause + 700, good.size() - 1}) {
            Frames bad = good;
            bad[place].bytes[3] ^= 1;
            EXPECT_FALSE(isSame(*sound, bad)) << place;
        }
        EXPECT_FALSE(isSame(*sound, Frames(good.begin(), good.begin() + Split)));
        EXPECT_FALSE(isSame(*sound, {}));
    }
    Frames slipped = readFrom(noise, Split, 0);
    slipped.erase(slipped.begin() + Split / 2);
    EXPECT_FALSE(isSame(noise, slipped));
}

} // namespace
