/*
 * Measures synthetic tones whose frequency and level are known, and compares what the spectrum
 * reports. Frequencies are given in bins of 44100 / 1024 = 43.07 Hz, so a whole number lies
 * exactly on a bin and a fraction between two. The tests cover the reading of peaks under all
 * listed windows, the text output, the choice of blocks, and averaging over long sounds.
 */
#include "app/analysis/Spectrum.h"

#include "framework/services/QMTaskController.h"
#include "tests/support/Samples.h"

#include <cmath>
#include <gtest/gtest.h>
#include <numbers>

static constexpr int64_t Size = 1024;
static constexpr double Rate = 44100, BinWidth = Rate / Size;

/// Returns a tone in floats, so that nothing is rounded.
static QMSoundData toneOf(double frequency, double amplitude, int64_t frames) {
    std::vector<float> samples(static_cast<size_t>(frames));
    for (size_t i = 0; i < samples.size(); ++i)
        samples[i] = float(amplitude * std::sin(2 * std::numbers::pi * frequency * double(i) / Rate + 0.3));
    return dataOf(samples);
}

// Calls the function of the same name that takes four arguments. The task controller lives until
// that has returned, and value() needs a result to be there.
static Spectrum spectrumOf(const QMSoundData &data, const SpectrumChoice &choice,
                           const QMSoundSelection &selection = {}) {
    return spectrumOf(data, selection, choice, *std::make_shared<QMTaskController>()).value();
}

static constexpr WindowFunction AllWindows[] = {WindowFunction::None,     WindowFunction::Blackman,
                                                WindowFunction::Hamming,  WindowFunction::Hann,
                                                WindowFunction::Bartlett, WindowFunction::Welch};

TEST(Spectrum, MeasuresTonesBetweenItsBins) {
    constexpr int Blocks = 10, Places = 21;
    for (const WindowFunction window : AllWindows) {
        for (int place = 0; place < Places; ++place) {
            // The 21 places go from bin 200 to bin 201 in steps of 0.05. The search begins at bin
            // 200 for all of them, even when the tone is at the next bin.
            const double bin = 200.0 + double(place) / (Places - 1);
            const QMSoundData data = toneOf(bin * BinWidth, 0.5, Size * Blocks);
            // One location measures a single block, the other the whole sound of ten blocks. Both
            // must agree with the tone.
            for (const int location : {SpectrumChoice::Start, SpectrumChoice::WholeSelection}) {
                const Spectrum spectrum = spectrumOf(data, {Size, window, location});
                const Tone tone = spectrum.toneAt(200, 3, true);
                EXPECT_NEAR(tone.frequency / BinWidth, bin, 0.01) << int(window) << " at " << location;
                EXPECT_NEAR(20 * std::log10(tone.amplitude / 0.5), 0, 0.1) << int(window) << " at " << bin;
            }
        }
    }
}

TEST(Spectrum, ReadsWidePeaksAsHighAsTheyAreDrawn) {
    for (const WindowFunction window : AllWindows) {
        // All bins are equal, so there is no peak whose shape fits a window. The tone must then be
        // as high as the bin itself, without a correction that would raise it.
        const Spectrum spectrum = {
            .bins = std::vector<std::complex<float>>(Size / 2 + 1, 0.1F), .rate = Rate, .window = window};
        EXPECT_DOUBLE_EQ(spectrum.toneAt(200, 3, true).amplitude, spectrum.amplitude(200)) << int(window);
    }
}

/// The tone has exactly the frequency of a bin. Other programs write the same numbers.
TEST(Spectrum, WritesFullScaleAsZeroDecibels) {
    const struct {
        WindowFunction window;
        double level;
    } cases[] = {{WindowFunction::None, 0}, {WindowFunction::Hann, -6.02}};
    // A Hann window halves the value in the bin of a tone, and 20 * log10(0.5) = -6.02. The text
    // keeps that level, while amplitude() makes up for the window and returns 1 in both cases.
    for (const auto &[window, level] : cases) {
        const Spectrum spectrum =
            spectrumOf(toneOf(100 * BinWidth, 1, Size), {Size, window, SpectrumChoice::Start});
        const QList<QByteArray> lines = spectrum.text().split('\n');
        ASSERT_EQ(lines.size(), Size / 2 + 2); // with the titles and the empty text behind the last line
        EXPECT_EQ(lines[0], "frequency\treal\timag\tdB");
        const QList<QByteArray> cells = lines[101].split('\t');
        EXPECT_NEAR(cells[0].toDouble(), 100 * BinWidth, 1e-3);
        EXPECT_NEAR(cells[3].toDouble(), level, 0.01);
        EXPECT_NEAR(spectrum.amplitude(100), 1, 0.002);
    }
}

TEST(Spectrum, TakesTheBlocksThatWereChosen) {
    // Each tenth of the sound has a tone of its own.
    QMSoundData data = toneOf(20 * BinWidth, 1, Size);
    // Part n has its tone at bin (n + 2) * 10, from 20 for the first to 110 for the last. The
    // lambda below turns the loudest bin back into the part: 60 / 10 - 2 = 4.
    for (int part = 1; part < 10; ++part)
        data = data.joined(toneOf((part + 2) * 10 * BinWidth, 1, Size));
    const auto loudest = [&](int location, const QMSoundSelection &selection) {
        const Spectrum spectrum = spectrumOf(data, {Size, WindowFunction::Hann, location}, selection);
        int64_t best = 0;
        for (int64_t bin = 0; bin < Size / 2; ++bin)
            if (spectrum.amplitude(bin) > spectrum.amplitude(best))
                best = bin;
        return best / 10 - 2;
    };
    EXPECT_EQ(loudest(SpectrumChoice::Start, {2 * Size, 5 * Size}), 2);
    EXPECT_EQ(loudest(SpectrumChoice::End, {2 * Size, 5 * Size}), 4);
    EXPECT_EQ(loudest(SpectrumChoice::Start, {10 * Size - 5, 10 * Size}), 9); // the last block that fits in
    // A block that ends at frame 5 would begin before the sound, so the first whole block is
    // taken.
    EXPECT_EQ(loudest(SpectrumChoice::End, {0, 5}), 0);
    EXPECT_EQ(loudest(SpectrumChoice::WholeSelection, {4 * Size, 5 * Size}), 4);
    // These 200 frames are shorter than a block, but the tone of part 4 must still be the loudest.
    EXPECT_EQ(loudest(SpectrumChoice::WholeSelection, {5 * Size - 300, 5 * Size - 100}), 4)
        << "what is selected, not what follows it";

    // Each tone sounds in a tenth of the blocks. A mean of powers gives about sqrt(1 / 10) = 0.32,
    // while a mean of amplitudes would give 0.1 and fail.
    const Spectrum all = spectrumOf(data, {Size, WindowFunction::Hann, SpectrumChoice::WholeSelection});
    for (const int64_t bin : {20, 30, 70, 110})
        EXPECT_GT(all.amplitude(bin), 0.2) << bin;
}

/// The sound has as many frames as two days have short blocks, and only its end has a tone.
TEST(Spectrum, LeavesNothingOfALongSoundOut) {
    const QMSoundData data = QMSoundData::silence(QMSoundQuality(Rate, 4, 1), 60'000 * 900)
                                 .joined(toneOf(100 * BinWidth, 1, Size * 50));
    const Spectrum spectrum = spectrumOf(data, {Size, WindowFunction::Hann, SpectrumChoice::WholeSelection});
    // The tone fills about 50 of 52800 blocks. As a mean of powers that is 10 * log10(50 / 52800),
    // or about -30 dB, so the limit fails if the end is left out.
    EXPECT_GT(20 * std::log10(spectrum.amplitude(100)), -40);
}
