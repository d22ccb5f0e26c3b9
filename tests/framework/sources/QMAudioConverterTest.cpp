/*
 * Feeds known samples through a converter and compares what comes out in value, length and
 * position. Most tests take their input from a ListSource and collect the output with
 * pullSamples(), which needs a started converter. Others pull while a second thread changes the
 * converter, count allocations, or measure the result against that of sox.
 */
#include "framework/sources/QMAudioConverter.h"

#include "platform/system/UserDefaults.h"
#include "tests/framework/sources/ListSource.h"
#include "tests/framework/sources/Pulling.h"

#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <atomic>
#include <cmath>
#include <gtest/gtest.h>
#include <new>
#include <numbers>
#include <thread>

using platform::StreamDescription;

static std::atomic<int> allocations = 0;

// Replaces the global operator for the whole program, so that allocations counts the calls from
// each thread. The memory comes from malloc(), which is why both forms of delete below use free().
void *operator new(size_t size) {
    ++allocations;
    if (void *memory = std::malloc(size))
        return memory;
    throw std::bad_alloc();
}
void operator delete(void *memory) noexcept { std::free(memory); }
void operator delete(void *memory, size_t) noexcept { std::free(memory); }

// Takes one converter through its whole life: the mix type is set before the start, and the stop
// follows the last pull.
static std::vector<float> converted(const std::shared_ptr<QMAudioSource> &source,
                                    const StreamDescription &format, int mixType = -1,
                                    int64_t atOnce = 1000) {
    QMAudioConverter converter(source, format);
    converter.setMixType(mixType);
    converter.start();
    std::vector<float> samples = pullSamples(converter, atOnce);
    converter.stop();
    return samples;
}

/// Returns noise that is the same in each call.
static std::vector<float> noise(size_t count) {
    std::vector<float> samples(count);
    uint32_t state = 1;
    for (float &sample : samples) {
        // Overflow is intended: unsigned arithmetic wraps around at 2^32.
        state = state * 1664525 + 1013904223;
        // Scales the signed 32-bit range to -0.5 to 0.5.
        sample = float(int32_t(state)) * 0x1p-32F;
    }
    return samples;
}

TEST(QMAudioConverter, PutsChannelsWhereTheyBelong) {
    // With two channels to one, -1 takes the mean, (0.125 + 0.25) / 2 = 0.1875, while 0 and 1 pick
    // one channel. With two to two, 0 and 1 silence the other channel. A surplus input channel is
    // dropped and a surplus output channel stays silent.
    const struct {
        int from, to, mixType;
        std::vector<float> result;
    } cases[] = {
        {1, 2, -1, {0.125, 0.125}}, {2, 1, -1, {0.1875}},      {2, 1, 0, {0.125}},
        {2, 1, 1, {0.25}},          {2, 2, -1, {0.125, 0.25}}, {2, 2, 0, {0.125, 0}},
        {2, 2, 1, {0, 0.25}},       {3, 2, -1, {0.125, 0.25}}, {2, 3, -1, {0.125, 0.25, 0}},
    };
    for (const auto &[from, to, mixType, result] : cases) {
        std::vector<float> frame = {0.125, 0.25, 0.5};
        frame.resize(size_t(from));
        // The rate stays the same and the values fit 16 bits exactly, so the results can be
        // compared without tolerance.
        for (const StreamDescription &format :
             {StreamDescription::interleaved(44100, to, 16), StreamDescription::native(44100, to)})
            EXPECT_EQ(converted(std::make_shared<ListSource>(frame, from), format, mixType), result)
                << from << " to " << to << " of type " << mixType;
    }
}

TEST(QMAudioConverter, DeliversTheSameHoweverItIsPulled) {
    const std::vector<float> samples = noise(200'000);
    const StreamDescription format = StreamDescription::native(48000, 2);
    const std::vector<float> once = converted(std::make_shared<ListSource>(samples, 2), format, -1, 200'000);
    // 100,000 frames become 108,843.5, rounded to 108,844, with two samples each.
    EXPECT_EQ(once.size(), size_t(std::llround(100'000 * 48000.0 / 44100) * 2));
    const auto slow = std::make_shared<ListSource>(samples, 2);
    // The source now gives at most 77 frames at a time, fewer than the converter is asked for,
    // which must not alter a single sample.
    slow->mostAtOnce = 77;
    EXPECT_TRUE(converted(slow, format, -1, 333) == once);
    EXPECT_EQ(slow->started, 0);
}

TEST(QMAudioConverter, GoesOnAfterAPauseOfItsSource) {
    const std::vector<float> samples = noise(30'000);
    const StreamDescription format = StreamDescription::native(48000, 1);
    const std::vector<float> whole = converted(std::make_shared<ListSource>(samples), format);

    const auto source = std::make_shared<ListSource>(std::vector<float>());
    // While more may come, the converter must not treat the end of the samples as the end of the
    // sound, or the seams would differ from the whole.
    source->live = true;
    QMAudioConverter converter(source, format);
    converter.start();
    std::vector<float> result;
    for (auto part = samples.begin(); part != samples.end(); part += 10'000) {
        source->add({part, part + 10'000});
        // Cleared with the third part, so that the converter delivers its remainder as well.
        source->live = part + 10'000 != samples.end();
        const std::vector<float> more = pullSamples(converter);
        EXPECT_EQ(converter.moreToCome(), source->live);
        result.insert(result.end(), more.begin(), more.end());
    }
    EXPECT_TRUE(result == whole);
}

TEST(QMAudioConverter, TellsWhyThereIsNothing) {
    const auto source = std::make_shared<ListSource>(noise(1000));
    QMAudioConverter converter(source, StreamDescription::native(48000, 1));
    EXPECT_TRUE(pullSamples(converter).empty()) << "not started";

    source->failure = platform::Error{"Test", 1, "The disk is gone"};
    converter.start();
    // The source reports its failure only once all its samples are read, so there is none yet.
    EXPECT_EQ(converter.error(), std::nullopt);
    pullSamples(converter);
    EXPECT_EQ(converter.error(), source->failure);
    converter.stop();

    // No conversion is possible to such a rate. The converter must then deliver nothing and report
    // an error.
    converter.changeOutputRate(std::nan(""));
    converter.start();
    EXPECT_TRUE(pullSamples(converter).empty());
    EXPECT_TRUE(converter.error());
}

TEST(QMAudioConverter, StartsAnewBehindAJump) {
    std::vector<float> samples(88200);
    // A single click 441 frames behind the place of the jump, which is 10 ms.
    samples[44100 + 441] = 1;
    QMAudioConverter converter(std::make_shared<ListSource>(samples), StreamDescription::native(48000, 1));
    converter.start();
    // Reads to the end first, so the jump must also revive a converter that has run dry.
    pullSamples(converter);
    converter.jumpTo(44100);
    const std::vector<float> rest = pullSamples(converter);
    EXPECT_EQ(rest.size(), 48000U);
    // 10 ms are 480 frames at the new rate. Samples left from before the jump or a delay by the
    // filter would shift the click.
    EXPECT_EQ(std::max_element(rest.begin(), rest.end()) - rest.begin(), 480);
}

// Has no expectations of its own: it passes if both threads get through the changes.
TEST(QMAudioConverter, MayChangeWhileItIsPulled) {
    QMAudioConverter converter(std::make_shared<ListSource>(noise(500'000), 2),
                               StreamDescription::native(48000, 2));
    converter.start();
    std::atomic<bool> done = false;
    std::thread puller([&] {
        // Holds the larger of the two block lengths, between which the loop switches to vary the
        // load.
        const platform::AudioBlock block(converter.format(), 20'000);
        for (int64_t frames = 100; !done; frames = frames == 100 ? 20'000 : 100)
            converter.retrieveData(block.buffers(), frames);
    });
    for (int i = 0; i < 50; i++) {
        converter.changeOutputRate(40000 + i * 100);
        converter.jumpTo(i * 1000);
        converter.stop();
        converter.start();
    }
    done = true;
    puller.join();
}

TEST(QMAudioConverter, AllocatesNothingOnceItRuns) {
    QMAudioConverter converter(std::make_shared<ListSource>(noise(500'000), 2),
                               StreamDescription::interleaved(48000, 1, 16));
    converter.start();
    const platform::AudioBlock block(converter.format(), 512);
    int before = 0;
    for (int pull = 0; pull < 100; pull++) {
        // The first ten pulls may still allocate while buffers grow; from then on the count must
        // stand still.
        if (pull == 10)
            before = allocations;
        int64_t frames = 512;
        // 100 pulls of 512 frames use up about 47,000 of the 250,000 source frames, so the source
        // does not run out.
        ASSERT_TRUE(converter.retrieveData(block.buffers(), frames));
    }
    EXPECT_EQ(allocations, before);
}

/// A tone rises above the highest frequency of the new rate. No more of it is left there than sox leaves.
TEST(QMAudioConverter, LetsNoAliasThroughAtItsBest) {
    std::vector<float> tone(960'000); // from 0 to 48 kHz within 10 seconds
    for (size_t i = 0; i < tone.size(); i++) {
        const double seconds = double(i) / 96000;
        // The frequency is the derivative of 2400 t², which is 4800 t: 24 kHz after 5 seconds and
        // 48 kHz after 10.
        tone[i] = float(0.5 * std::sin(2 * std::numbers::pi * 2400 * seconds * seconds));
    }
    const QTemporaryDir folder;
    QFile file(folder.filePath("tone")), result(folder.filePath("result"));
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(reinterpret_cast<const char *>(tone.data()), qint64(tone.size() * sizeof(float)));
    file.close();
    // Describes headerless mono floats for both input and output. It ends with -r, so the rate
    // must come next.
    const QStringList raw = {"-t", "raw", "-c", "1", "-e", "float", "-b", "32", "-r"};
    ASSERT_EQ(QProcess::execute("sox", raw + QStringList{"96000", file.fileName()} + raw +
                                           QStringList{"44100", result.fileName(), "rate", "-v"}),
              0);
    ASSERT_TRUE(result.open(QFile::ReadOnly));
    std::vector<float> others(441'000);
    ASSERT_EQ(result.read(reinterpret_cast<char *>(others.data()), 441'000 * 4), 441'000 * 4);

    platform::UserDefaults::standard().setValue("QMHighQuality", 5);
    QMAudioConverter converter(std::make_shared<ListSource>(tone, 1, 96000),
                               StreamDescription::native(44100, 1));
    converter.setMaster(true);
    converter.start();
    const std::vector<float> ours = pullSamples(converter);
    ASSERT_EQ(ours.size(), others.size());

    // Measures from 22.5 kHz on, without the click at the end.
    const auto peak = [](const std::vector<float> &samples) {
        float highest = 0;
        // The tone rises by 4.8 kHz a second and reaches 22.5 kHz after about 4.69 seconds. That
        // lies above 22.05 kHz, half the new rate, so whatever is left from there on is alias.
        for (size_t i = size_t(44100 * 22.5 / 4.8); i < 44100 * 9.95; i++)
            highest = std::max(highest, std::abs(samples[i]));
        return highest;
    };
    EXPECT_LE(peak(ours), std::max(peak(others), 0x1p-24F)) << "sox writes steps of 2^-24";
    // Makes sure that the tone itself, with its amplitude of 0.5, got through, since silence would
    // pass the check above.
    EXPECT_GT(*std::max_element(ours.begin(), ours.end()), 0.49);
}
