/*
 * Follows one position through device changes, clock changes and jumps in the device's count.
 * Blocks have 480 frames, which last 10 ms at 48000.
 */
#include "platform/audio/StreamPosition.h"

#include <gtest/gtest.h>

using namespace platform;
using namespace std::chrono_literals;

TEST(StreamPosition, GoesOnFromOneDeviceToTheNext) {
    StreamPosition position;
    const AudioTime begin(1h);
    const auto take = [&](int64_t counted, AudioTime time, double rate = 48000) {
        return position.of(counted, 480, rate, time);
    };
    EXPECT_EQ(take(7000, begin), 0);
    EXPECT_EQ(take(7480, begin + 10ms), 480);
    EXPECT_EQ(take(55480, begin + 1010ms), 48480) << "the device lost some";
    EXPECT_EQ(take(55000, begin + 1000ms), 48000) << "and finds them again";

    position.change();
    EXPECT_EQ(take(0, begin + 2s), 96000) << "the time tells what is missing";
    EXPECT_EQ(take(480, begin + 2010ms), 96480);
    position.change();
    // At 2015 ms the time gives 96720, but the last block reached up to 96960, so 240 frames
    // repeat.
    EXPECT_EQ(take(0, begin + 2015ms), 96720) << "some frames come twice";

    position.changeClock();
    // By time this would be 97296. After a change of clock the position goes on from the last
    // block instead: 96720 + 480.
    EXPECT_EQ(take(1'000'000, begin + 2027ms), 97200) << "clocks differ a little";
    EXPECT_EQ(take(50, begin + 2037ms), 97680) << "it counts anew without a word";
}
