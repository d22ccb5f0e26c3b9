#include "platform/events/Latest.h"

#include <gtest/gtest.h>
#include <thread>

TEST(Latest, ReaderSeesWholeValuesInTheirOrderAndTheLastOne) {
    platform::Latest<std::array<int, 16>> latest;
    constexpr int Last = 100'000;
    std::thread device([&] {
        for (int number = 1; number <= Last; number++) {
            std::array<int, 16> value;
            value.fill(number);
            latest.set(value);
        }
    });
    int seen = 0;
    while (seen < Last) {
        const std::array<int, 16> value = latest.get();
        ASSERT_EQ(value.front(), value.back());
        ASSERT_GE(value.front(), seen);
        seen = value.front();
    }
    device.join();
}
