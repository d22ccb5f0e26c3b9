#include "app/generators/QMAddSilence.h"
#include "app/generators/QMComplexWaveGenerator.h"
#include "app/generators/QMNoiseGenerators.h"
#include "app/generators/QMWaveGenerator.h"
#include "framework/dialogs/QMSettingsDialog.h"
#include "framework/dsp/QMFFT.h"
#include "framework/effects/ApplyToTrack.h"
#include "framework/effects/QMActionController.h"
#include "tests/app/document/Editing.h"
#include "tests/app/effects/Applying.h"
#include "tests/support/Hands.h"

#include <cmath>
#include <gmock/gmock.h>
#include <numbers>

using testing::ElementsAre;
using testing::FloatNear;
using testing::Pointwise;

void loadGenerators();
void loadWindow();

static std::vector<float> generated(const std::shared_ptr<QMSoundGenerator> &generator, int channels = 1) {
    const auto track = QMTrack::trackForSound(QMSound::soundWithQuality({44100, 4, channels}));
    generator->setNumChans(channels);
    EXPECT_TRUE(applyToTrack(*generator, *track, {}, *QMTaskController::taskWithName("")));
    return floatsOf(*track);
}

/// Returns the mean power between two frequencies.
static double power(const std::vector<float> &samples, double from, double to) {
    QMFFT transform(14);
    const auto size = size_t(transform.size());
    std::vector<std::complex<float>> bins(size_t(transform.bins()));
    const double width = 44100.0 / double(size);
    double sum = 0;
    for (size_t start = 0; start + size <= samples.size(); start += size / 2) {
        std::vector<float> block(&samples[start], &samples[start] + size);
        for (size_t i = 0; i < size; i++)
            block[i] *= float(1 - std::cos(2 * std::numbers::pi * double(i) / double(size)));
        transform.fft(block.data(), bins.data());
        for (auto bin = size_t(from / width); bin < size_t(to / width); bin++)
            sum += std::norm(bins[bin]);
    }
    return sum / (to - from);
}

/// The colour must also be right across the borders of parts that were made at the same time.
TEST(NoiseGenerators, FallByTheirColour) {
    constexpr int64_t Frames = 60 * 44100;
    const auto fall = [](const std::vector<float> &noise) {
        return 10 * std::log10(power(noise, 100, 200) / power(noise, 3200, 6400)) / 5; // decibels per octave
    };
    EXPECT_NEAR(fall(generated(std::make_shared<QMWhiteGenerator>(Frames, 0.1))), 0, 0.15);
    EXPECT_NEAR(fall(generated(std::make_shared<QMPinkGenerator>(Frames, 0.1))), 3, 0.15);
    const std::vector<float> brown = generated(std::make_shared<QMBrownGenerator>(Frames, 0.1));
    EXPECT_NEAR(fall(brown), 6, 0.15);
    for (size_t i = 1; i < brown.size(); i++)
        ASSERT_NEAR(brown[i], brown[i - 1], 0.02) << i;
}

TEST(NoiseGenerators, GiveEachChannelItsOwn) {
    const std::vector<float> noise = generated(std::make_shared<QMWhiteGenerator>(100'000, 0.1), 2);
    double common = 0, left = 0;
    for (size_t i = 0; i < noise.size(); i += 2) {
        common += noise[i] * noise[i + 1];
        left += noise[i] * noise[i];
    }
    EXPECT_NEAR(left / 100'000, 0.01, 0.0003);
    EXPECT_NEAR(common / left, 0, 0.02);
}

template <class Tone> static std::vector<float> toneOf(const QVariantMap &settings, int64_t frames) {
    return generated(std::make_shared<QMToneGenerator<Tone>>(Tone(settings), frames));
}

TEST(Tones, HaveTheirShapes) {
    const auto wave = [](int type) {
        return toneOf<QMWave>({{"type", type}, {"frequency", 44100.0 / 8}, {"amplitude", 50.0}}, 9);
    };
    const float diagonal = float(std::numbers::sqrt2 / 4);
    EXPECT_THAT(wave(QMWave::Sine), Pointwise(FloatNear(1e-6F), {0.0F, diagonal, 0.5F, diagonal, 0.0F,
                                                                 -diagonal, -0.5F, -diagonal, 0.0F}));
    EXPECT_THAT(wave(QMWave::Square), ElementsAre(0.5, 0.5, 0.5, 0.5, -0.5, -0.5, -0.5, -0.5, 0.5));
    EXPECT_THAT(wave(QMWave::Triangle), ElementsAre(-0.5, -0.25, 0, 0.25, 0.5, 0.25, 0, -0.25, -0.5));
    EXPECT_THAT(wave(QMWave::Sawtooth),
                ElementsAre(-0.5, -0.375, -0.25, -0.125, 0, 0.125, 0.25, 0.375, -0.5));
}

TEST(Tones, GoBetweenTwoSounds) {
    QVariantMap settings = QMComplexWave::defaults();
    settings.insert({{"basefreq", 300.0},
                     {"attack", 0.5},
                     {"decay", 2.0},
                     {"modfreq", 3.0},
                     {"amp1", 2.0},
                     {"1wave2", 7.0},
                     {"2wave1", -12.0},
                     {"2wave10", 9.0}});
    const std::vector<float> tone = toneOf<QMComplexWave>(settings, 1'200'000);
    const auto level = [&](const QString &key) { return std::pow(10, (settings[key].toDouble() - 12) / 10); };
    constexpr double Circle = 2 * std::numbers::pi;
    for (size_t i = 0; i < tone.size(); i += 997) {
        const double time = double(i) / 44100;
        double sounds[2] = {};
        for (const int sound : {0, 1})
            for (int k = 1; k <= 10; k++)
                sounds[sound] += level(QString("amp%1").arg(sound + 1)) *
                                 level(QString("%1wave%2").arg(sound + 1).arg(k)) *
                                 std::sin(Circle * 300 * k * time) * std::exp(-k * time / 2);
        const double share = (1 + std::cos(Circle * time / 3)) / 2;
        ASSERT_NEAR(tone[i], std::min(time / 0.5, 1.0) * std::lerp(sounds[1], sounds[0], share), 1e-6) << i;
    }
}

/// A preview passes on the settings while the user moves a slider.
TEST(Tones, ChangeWithoutAClick) {
    QVariantMap settings = {{"type", 0}, {"frequency", 200.0}, {"amplitude", 50.0}};
    QMWaveGenerator tone(QMWave({{"type", QMWave::Square}, {"amplitude", 100.0}}), 100'000);
    tone.setNumChans(1);
    // These settings arrive before the first frame is heard.
    tone.setSettings(QMWave(settings));
    tone.start();
    std::vector<float> samples(100'000);
    for (int64_t done = 0; done < 100'000; done += 1000) {
        settings["frequency"] = 200.0 + double(done % 7000) / 50;
        settings["amplitude"] = double(done % 9000) / 100;
        tone.setSettings(QMWave(settings));
        ASSERT_EQ(tone.retrieveAll({&samples[size_t(done)], 4000, 1}, 1000), 1000);
    }
    EXPECT_EQ(samples[0], 0);
    for (size_t i = 1; i < samples.size(); i++)
        ASSERT_NEAR(samples[i], samples[i - 1], 0.05) << i;
}

namespace {

class GeneratorCommandsTest : public testing::Test {
protected:
    static void SetUpTestSuite() {
        loadGenerators();
        loadWindow();
    }
    void SetUp() override { setSmartEdits(10); }
    void TearDown() override { closeAll(); }

    /// Performs the action that the command's dialog would record, and waits for its work.
    void repeat(const QString &selector, const QVariantList &arguments) {
        QMActionController::sharedInstance().perform({"", "object:QMGeneratorPlug", selector, arguments});
        do
            QCoreApplication::processEvents();
        while (platform::waitForBackground());
    }

    const std::shared_ptr<QMSoundDocument> document =
        QMSoundDocument::documentFromTracks({trackOf(steady(1000, 44'100, 2))});
    const std::shared_ptr<QMSound> sound = document->currentTrack()->sound();
};

} // namespace

/// The settings for smart edits don't change the length.
TEST_F(GeneratorCommandsTest, MakeAsMuchAsWasAskedFor) {
    document->showWindow();
    activate(*document->window());
    const QVariantMap short_ = {{"duration", 0.001}, {"dursel", false}}, selected = {{"dursel", true}};
    sound->setSelection({10'000, 10'000});
    repeat("applySilenceToFront:", {short_});
    EXPECT_EQ(sound->length(), 44'144);
    repeat("applyGenerator:settings:taskName:", {"QMWhiteGenerator", selected, "Noise"});
    EXPECT_EQ(sound->length(), 44'144);
    EXPECT_EQ(sound->selection(), QMSoundSelection(10'000, 10'044));
    EXPECT_EQ(QMActionController::sharedInstance().actions().last().arguments[0], "QMWhiteGenerator");

    repeat("applyGenerator:settings:taskName:", {"QMObject", short_, "Something stored"});
    EXPECT_EQ(sound->length(), 44'144);
}

/// At an insertion point the dialog asks for a length, and keeps the choice for the next selection.
TEST_F(GeneratorCommandsTest, KeepAChoiceThatHasNoEffectNow) {
    document->showWindow();
    activate(*document->window());
    sound->setSelection({10'000, 10'000});
    platform::perform({.command = "generateSilence:"}, document.get());
    const auto *dialog = qobject_cast<QMSettingsDialog *>(dialogInFront());
    ASSERT_TRUE(dialog);
    EXPECT_TRUE(dialog->findChild<QWidget *>("duration")->isEnabled());
    EXPECT_FALSE(dialog->findChild<QAbstractButton *>("dursel")->isChecked());
    EXPECT_EQ(dialog->settings()["dursel"], true);
}

TEST(QMAddSilence, KeepsAllThatThereWas) {
    setSmartEdits(10);
    const QMSoundData music = noise(50'000, 2, 1);
    const auto done = QMAddSilence().perform({{trackOf(music)}}, *QMTaskController::taskWithName(""));
    ASSERT_TRUE(done);
    const QMSoundData data = done->tracks.front()->sound()->data();
    EXPECT_EQ(samplesOf(data.part(0, 44'100)), std::vector<int16_t>(88'200));
    EXPECT_EQ(samplesOf(data.part(44'100, data.length())), samplesOf(music));
}
