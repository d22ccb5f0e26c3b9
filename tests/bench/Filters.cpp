/*
 * Times an equalizer, noise removal and offset removal on the hour against chains of sox effects.
 */
#include "app/equalizers/DenoisingActions.h"
#include "app/equalizers/QMEqualizerAction.h"
#include "framework/model/QMTrack.h"
#include "tests/bench/Bench.h"

#include <QProcess>

void benchFilters() {
    const auto hour = trackOfHour();
    QMEqualizerAction equalizer(10);
    QVariantMap settings = equalizer.settings().toMap();
    QStringList rival;
    // Bands double from 40 Hz to 40 << 9 = 20'480 Hz, still below half the sample rate, with gains
    // alternating between -3 and 3.
    for (int band = 0; band < 10; band++) {
        settings[QMBands::key(band)] = band % 2 ? 3.0 : -3.0;
        rival += {"equalizer", QString::number(40 << band), "1o", band % 2 ? "3" : "-3"};
    }
    equalizer.setSettings(settings);
    compareEffect(*hour, equalizer, rival);
    const QString profile = resultFile() + ".noise";
    // noisered needs a profile, so one is made beforehand from two seconds of noise.
    QProcess::execute("sox", {"-c", "2", "-r", "44100", "-n", "-n", "synth", "2", "whitenoise", "vol",
                              "-40dB", "noiseprof", profile});
    compareEffect(*hour, QMDenoisingAction(), {"noisered", profile, "0.5"});
    compareEffect(*hour, QMOffsetAction(), {"highpass", "10"});
}
