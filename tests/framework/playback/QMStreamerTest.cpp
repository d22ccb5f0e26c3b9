/*
 * Adds and removes delegates of a QMStreamer while a second thread keeps pushing data to them.
 */
#include "framework/playback/QMStreamer.h"

#include <atomic>
#include <gtest/gtest.h>
#include <thread>

namespace {

class Stream : public QMStreamer {
public:
    void push() {
        tellDelegates([this](QMStreamerDelegate &delegate) { delegate.pushData(*this, {}, 1); });
    }
};

class Delegate : public QMStreamerDelegate {
public:
    void pushData(QMStreamer &, const platform::AudioBuffers &, int64_t frames) override { heard += frames; }
    std::atomic<int64_t> heard = 0;
};

} // namespace

TEST(QMStreamer, DelegatesComeAndGoWhileItStreams) {
    Stream stream;
    Delegate first;
    stream.addDelegate(&first);
    // Declared after the stream and the first delegate, so it is stopped and joined before they
    // are destroyed.
    const std::jthread thread([&](const std::stop_token &stop) {
        while (!stop.stop_requested())
            stream.push();
    });
    for (int i = 0; i < 100; i++) {
        const auto other = std::make_unique<Delegate>();
        stream.addDelegate(other.get());
        while (other->heard == 0)
            std::this_thread::yield();
        // Has to come before the end of the round, which destroys the delegate.
        stream.removeDelegate(other.get());
    }
    EXPECT_GE(first.heard, 100);
}
