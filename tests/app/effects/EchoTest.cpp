/*
 * Compares the echo with a simple model of it, and listens for jumps while its settings change.
 * The first test applies the action to part of a noise and expects exactly the samples that
 * echoed() computes. The second pulls a sine through the effect block by block, as playback would,
 * with new settings after each block.
 */
#include "app/effects/QMEchoAction.h"
#include "app/effects/QMEchoEffect.h"
#include "tests/app/effects/Applying.h"
#include "tests/framework/sources/ListSource.h"

#include <algorithm>
#include <random>

// The generator starts from its default seed, so every call returns the same values, from 0 to
// just under 0.25.
static std::vector<float> noise(size_t frames) {
    std::minstd_rand random;
    std::vector<float> samples(frames);
    std::ranges::generate(samples, [&] { return float(random() % 1000) / 4000; });
    return samples;
}

/// Returns the expected result. From start to end, each frame is repeated after the delay. From there to
/// stop, only earlier repetitions go on.
static std::vector<float> echoed(std::vector<float> samples, size_t start, size_t end, size_t stop,
                                 size_t delay, float level) {
    // Holds what is repeated later. Inside the selection that is the sound with its echoes, so a
    // frame at 10,000 returns at half its level at 14,410 and at a quarter at 18,820.
    std::vector<float> line(samples.size());
    for (size_t i = start; i < stop; i++) {
        const float echo = i >= start + delay ? level * line[i - delay] : 0;
        samples[i] += echo;
        line[i] = i < end ? samples[i] : echo;
    }
    return samples;
}

TEST(QMEchoAction, RepeatsWhatIsSelected) {
    const std::vector<float> samples = noise(100'000);
    // At 44,100 Hz, 100 ms are 4410 frames and 1 ms is 44, rounded down. A delay of 2000 ms is
    // held to one second. With "further", 0.4 s add 17,640 frames, so 60,000 leads to 77,640.
    const struct {
        QVariantMap settings;
        size_t end, stop, delay;
    } cases[] = {
        {{{"delay", 100.0}}, 60'000, 60'000, 4410},
        {{{"delay", 1.0}}, 60'000, 60'000, 44},
        {{{"delay", 2000.0}}, 60'000, 60'000, 44'100},
        {{{"delay", 100.0}, {"further", true}, {"duration", 0.4}}, 60'000, 77'640, 4410},
        // Less sound follows at the end of the clip, but all of the selection is repeated.
        {{{"delay", 100.0}, {"further", true}, {"duration", 0.4}}, 95'000, 100'000, 4410},
    };
    for (const auto &[settings, end, stop, delay] : cases) {
        const std::vector<float> made =
            changed(QMEchoAction(), settings, samples, 1, 44100, {10'000, int64_t(end)});
        EXPECT_EQ(made, echoed(samples, 10'000, end, stop, delay, 0.5F)) << delay << " " << end;
    }
}

/// A preview passes on the settings while the user moves both sliders.
TEST(QMEchoEffect, NeverClicksWhenItsSettingsChange) {
    const auto echo = [](double level, double delay) { return QMEcho({{"level", level}, {"delay", delay}}); };
    std::vector<float> tone(200'000);
    for (size_t i = 0; i < tone.size(); i++)
        tone[i] = 0.2F * float(std::sin(double(i) * 0.01));
    const auto effect = std::make_shared<QMEchoEffect>(echo(0.5, 100));
    effect->readFrom(std::make_shared<ListSource>(tone));
    effect->setSelection({0, int64_t(tone.size())});
    effect->start();
    std::vector<float> heard(tone.size());
    for (int64_t done = 0, frames = 2000; done < int64_t(tone.size()); done += frames) {
        const platform::AudioBuffers buffers(heard.data() + done, frames * int64_t(sizeof(float)), 1);
        ASSERT_TRUE(effect->retrieveData(buffers, frames));
        // The remainder alternates between 0 and 2000, so each block gets the other pair of level
        // and delay.
        effect->setSettings(done % 4000 ? echo(0.8, 37) : echo(0.1, 210));
    }
    effect->stop();
    // The tone itself moves by at most 0.002 per frame. Feedback of 0.8 can raise that fivefold to
    // 0.01, so 0.015 leaves some room for the transitions but not for a click.
    for (size_t i = 20'000; i < heard.size(); i++)
        ASSERT_LT(std::abs(heard[i] - heard[i - 1]), 0.015) << i;
}
