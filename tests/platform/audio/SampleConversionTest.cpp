/*
 * Converts samples between encodings and channel layouts and compares the results with known
 * values, with the way back, or with the output of sox. The tests go through converted(), which
 * derives the number of frames from the size of the input, makes room for the result and describes
 * both memory areas with buffersAt(). The round trips demand exact equality, so they use samples
 * that both formats can hold without loss.
 */
#include "platform/audio/SampleConversion.h"

#include "tests/support/Judge.h"

#include <gmock/gmock.h>
#include <limits>
#include <numeric>
#include <vector>

using namespace platform;

/// Returns the frames that begin at an address, in as many buffers as the format has.
static AudioBuffers buffersAt(void *data, const StreamDescription &format, int64_t frames) {
    // The buffers follow each other without gaps, and bytesPerFrame counts the bytes within one
    // buffer. Two channels apart with 1000 float frames give two buffers of 4000 bytes with one
    // channel each. The result points into the given memory, which has to outlive it.
    AudioBuffers buffers;
    const int64_t bytes = frames * format.bytesPerFrame;
    for (int i = 0; i < format.bufferCount(); i++)
        buffers.add(
            {static_cast<std::byte *>(data) + i * bytes, bytes, int(format.channels) / format.bufferCount()});
    return buffers;
}

template <class To, class From> static std::vector<To>
converted(std::vector<From> from, const StreamDescription &fromFormat, const StreamDescription &toFormat) {
    // A frame takes bytesPerFrame in each buffer, so the size is divided by both. 24,000 bytes of
    // six interleaved float channels are 1000 frames, and so are they with six separate buffers of
    // 4 bytes per frame.
    const int64_t frames =
        int64_t(from.size() * sizeof(From)) / (fromFormat.bytesPerFrame * fromFormat.bufferCount());
    std::vector<To> to(size_t(frames * toFormat.bytesPerFrame * toFormat.bufferCount()) / sizeof(To));
    convertSamples(fromFormat, buffersAt(from.data(), fromFormat, frames), toFormat,
                   buffersAt(to.data(), toFormat, frames), frames);
    return to;
}

TEST(SampleConversion, BringsEverySampleBackFromFloats) {
    for (const int bits : {8, 16, 24}) {
        // Tries all samples; of those with 24 bits only each 127th, and the highest.
        const int32_t lowest = -(1 << (bits - 1)), highest = -lowest - 1;
        std::vector<uint8_t> samples;
        // Bytes are stored lowest first. The loop stops before the highest sample, because steps
        // of 127 would miss it; it is added afterwards for all three sizes.
        for (int32_t sample = lowest; sample < highest; sample += bits == 24 ? 127 : 1)
            for (int shift = 0; shift < bits; shift += 8)
                samples.push_back(uint8_t(sample >> shift));
        for (int shift = 0; shift < bits; shift += 8)
            samples.push_back(uint8_t(highest >> shift));
        const StreamDescription integers = StreamDescription::interleaved(44100, 1, bits);
        const StreamDescription floats = StreamDescription::native(44100, 1);
        // The lowest sample must become exactly -1, so the divisor is 2^(bits - 1) and the highest
        // stays below 1, as 127 / 128 does. With its 24 significant bits a float holds even
        // 8388607 / 8388608 exactly, which makes the lossless way back possible.
        const auto between = converted<float>(samples, integers, floats);
        EXPECT_EQ(between.front(), -1.0F);
        EXPECT_LT(between.back(), 1.0F);
        EXPECT_TRUE(converted<uint8_t>(between, floats, integers) == samples) << bits;
    }
}

TEST(SampleConversion, HoldsFloatsToTheRangeOfIntegers) {
    const float nan = std::numeric_limits<float>::quiet_NaN(),
                infinite = std::numeric_limits<float>::infinity();
    // The last two values are 1.5 / 65536 and its negative. Times 32768 they are 0.75 and -0.75,
    // which must be rounded to 1 and -1 and not cut to 0. What is out of range ends at the nearest
    // limit, and NaN becomes 0.
    const std::vector<float> samples = {0, 1, -1, 7, -infinite, nan, 0x1.8p-16F, -0x1.8p-16F};
    const StreamDescription floats = StreamDescription::native(44100, 1);
    EXPECT_THAT(converted<int16_t>(samples, floats, StreamDescription::interleaved(44100, 1, 16)),
                testing::ElementsAre(0, 32767, -32768, 32767, -32768, 0, 1, -1));
    StreamDescription wide = StreamDescription::interleaved(44100, 1, 32);
    // With 32 bits interleaved() describes floats, as the next test uses it. Other flags turn the
    // same layout into integers.
    wide.flags = StreamDescription::SignedInteger | StreamDescription::Packed;
    // 0x7FFFFF80 is the largest float below 2^31, since 2^31 itself does not fit into the integer.
    // The small value becomes 1.5 * 2^15, which is 0xC000.
    EXPECT_THAT(converted<int32_t>(samples, floats, wide),
                testing::ElementsAre(0, 0x7FFFFF80, INT32_MIN, 0x7FFFFF80, INT32_MIN, 0, 0xC000, -0xC000));
}

TEST(SampleConversion, RearrangesChannels) {
    for (const int channels : {1, 2, 3, 6}) {
        std::vector<float> samples(size_t(channels) * 1000);
        // Each sample holds its own index, frame * channels + channel, so its value tells where it
        // came from. With three channels, the last sample of channel 1 is 2998 and must move to
        // index 1999.
        std::iota(samples.begin(), samples.end(), 0.0F);
        const StreamDescription interleaved = StreamDescription::interleaved(44100, channels, 32);
        const StreamDescription apart = StreamDescription::native(44100, channels);
        const auto between = converted<float>(samples, interleaved, apart);
        for (int channel = 0; channel < channels; channel++)
            EXPECT_EQ(between[size_t(channel) * 1000 + 999], float(999 * channels + channel));
        EXPECT_EQ(converted<float>(between, apart, interleaved), samples);
    }
}

/// Sox must write the same bytes, and read the same samples from them.
TEST(SampleConversion, AgreesWithOthersOnEveryEncoding) {
    using Flag = StreamDescription::Flag;
    const struct {
        uint32_t flags, bits;
        const char *encoding, *order;
    } cases[] = {
        {0, 8, "unsigned", "-L"},
        {Flag::SignedInteger, 8, "signed", "-L"},
        {Flag::SignedInteger | Flag::BigEndian, 16, "signed", "-B"},
        {Flag::SignedInteger, 24, "signed", "-L"},
        {Flag::SignedInteger | Flag::BigEndian, 24, "signed", "-B"},
        {Flag::SignedInteger, 32, "signed", "-L"},
        {Flag::SignedInteger | Flag::BigEndian, 32, "signed", "-B"},
        {Flag::Float, 32, "float", "-L"},
        {Flag::Float | Flag::BigEndian, 32, "float", "-B"},
        {Flag::Float, 64, "float", "-L"},
        {Flag::Float | Flag::BigEndian, 64, "float", "-B"},
    };
    const StreamDescription format = StreamDescription::interleaved(44100, 2, 16);
    for (const auto &[flags, bits, encoding, order] : cases) {
        std::vector<int16_t> samples(5000);
        // For 8 bits the low byte is zero, so nothing is lost on the way there and back. Otherwise
        // the multiples of 7919 wrap around and spread over the range of 16 bits.
        for (size_t i = 0; i < samples.size(); i++)
            samples[i] = int16_t(bits == 8 ? i << 8 : i * 7919);
        // The byte array refers to the samples without copying them, so they must stay unchanged
        // until sox has read them.
        const auto original = QByteArray::fromRawData(reinterpret_cast<const char *>(samples.data()),
                                                      qsizetype(samples.size() * 2));
        // The option -D turns off dither, whose random noise would make the bytes differ. The line
        // is split at spaces, so no argument may contain one.
        const QString arguments = "-D -t raw -r 44100 -c 2 -e signed -b 16 - -t raw -e %1 -b %2 %3 -";
        const QByteArray bytes =
            outputOf("sox", arguments.arg(encoding).arg(bits).arg(order).split(' '), original);

        // Two channels of bits / 8 bytes each, so 6 bytes for 24 bits.
        const uint32_t frame = bits / 4;
        const StreamDescription other = {
            44100, StreamDescription::LinearPcm, flags | Flag::Packed, frame, 1, frame, 2, bits};
        ASSERT_TRUE(canConvertSamples(other));
        const std::vector<char> expected(bytes.begin(), bytes.end());
        EXPECT_TRUE(converted<char>(samples, format, other) == expected) << bits << encoding << order;
        EXPECT_TRUE(converted<int16_t>(expected, other, format) == samples) << bits << encoding << order;
    }
}
