#include "platform/events/Published.h"

#include <gtest/gtest.h>
#include <thread>
#include <vector>

namespace {

/// Counts its living objects, and changes its values when it is destroyed, so that later reads are noticed.
struct Gains {
    explicit Gains(int number) : values(64, number) { ++alive; }
    ~Gains() {
        std::fill(values.begin(), values.end(), -1);
        --alive;
    }
    std::vector<int> values;
    static inline std::atomic<int> alive = 0;
};

} // namespace

TEST(Published, ReaderSeesTheLatestAndOldOnesAreFreed) {
    {
        platform::Published<Gains> published(std::make_unique<Gains>(1));
        const auto first = [](const Gains &gains) { return gains.values.front(); };
        EXPECT_EQ(published.read(first), 1);
        for (int number = 2; number < 10; ++number) {
            published.publish(std::make_unique<Gains>(number - 1));
            published.publish(std::make_unique<Gains>(number));
            EXPECT_EQ(published.read(first), number);
            EXPECT_LE(Gains::alive, 2);
        }
    }
    EXPECT_EQ(Gains::alive, 0);
}

TEST(Published, ReaderIsNeverLeftWithAFreedValue) {
    platform::Published<Gains> published(std::make_unique<Gains>(0));
    std::atomic<bool> stop = false;
    std::thread device([&] {
        while (!stop)
            published.read([](const Gains &gains) {
                for (const int value : gains.values)
                    ASSERT_EQ(value, gains.values.front());
                ASSERT_GE(gains.values.front(), 0);
            });
    });
    std::vector<std::thread> writers;
    for (int writer = 0; writer < 3; ++writer)
        writers.emplace_back([&] {
            for (int number = 0; number < 20000; ++number)
                published.publish(std::make_unique<Gains>(number));
        });
    for (std::thread &writer : writers)
        writer.join();
    stop = true;
    device.join();
}
