#include "app/generators/QMComplexWaveGenerator.h"
#include "app/generators/QMNoiseGenerators.h"
#include "app/generators/QMWaveGenerator.h"
#include "app/repair/CrackFinder.h"
#include "app/repair/QMTrimSilence.h"
#include "framework/effects/ApplyToTrack.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMTaskController.h"
#include "platform/system/UserDefaults.h"
#include "tests/bench/Bench.h"

static constexpr int64_t Hour = 3600 * 44100;

static std::shared_ptr<QMTrack> hourOf(QMEffectSource &source) {
    const auto track = QMTrack::trackForSound(QMSound::soundWithQuality(QMSoundQuality(44100, 2, 2)));
    if (!applyToTrack(source, *track, {}, *QMTaskController::taskWithName("Generate")))
        qFatal("It could not be generated");
    return track;
}

static void benchGenerators() {
    const auto compareWith = [](const char *what, const auto &make, const QStringList &synth) {
        const QStringList command = {
            "-n", "-V1", "-b", "16", "-r", "44100", "-c", "2", resultFile() + ".wav", "synth", "3600"};
        compare(what, [&] { hourOf(*make()); }, {{"sox", command + synth}});
    };
    const QVariantMap tone = {{"frequency", 440.0}, {"amplitude", 50.0}, {"type", 0}};
    compareWith("An hour of a sine wave",
                [&] { return std::make_shared<QMWaveGenerator>(QMWave(tone), Hour); }, {"sine", "440"});
    compareWith("An hour of ten harmonics",
                [] {
                    return std::make_shared<QMComplexWaveGenerator>(QMComplexWave(QMComplexWave::defaults()),
                                                                    Hour);
                },
                {"sine", "440"});
    compareWith("An hour of white noise", [] { return std::make_shared<QMWhiteGenerator>(Hour, 0.1); },
                {"whitenoise"});
    compareWith("An hour of pink noise", [] { return std::make_shared<QMPinkGenerator>(Hour, 0.1); },
                {"pinknoise"});
    compareWith("An hour of brown noise", [] { return std::make_shared<QMBrownGenerator>(Hour, 0.1); },
                {"brownnoise"});
}

void benchRepair() {
    // The editor's default.
    platform::UserDefaults::standard().setValue("QMMaxRAMUsage", 1024);
    benchGenerators();

    const auto track = hourOf(*std::make_shared<QMPinkGenerator>(Hour, 0.1));
    const auto task = QMTaskController::taskWithName("Search");
    compare("Search an hour of stereo for clicks",
            [&] {
                if (!findCrack(track->sound()->data(), 0, 0, *task))
                    qFatal("It could not be searched");
            },
            {});

    const QMSoundData silence = QMSoundData::silence(track->sound()->quality(), 24 * Hour);
    const auto sound = QMSound::soundWithData(silence.joined(track->sound()->data()).joined(silence));
    compare("Trim a day of silence at both ends",
            [&] {
                if (!QMTrimSilence().applyTo(*QMTrack::trackForSound(QMSound::soundWithData(sound->data())),
                                             {}, *task))
                    qFatal("It could not be trimmed");
            },
            {});
}
