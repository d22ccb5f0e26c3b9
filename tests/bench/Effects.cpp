/*
 * Times effects on an hour of stereo against the sox effects that come closest, and provides the
 * track and the comparison that other benchmarks use as well. trackOfHour() also writes the WAV
 * file that sox reads in compareEffect(), so it has to be called first. The editor works on a
 * track that is already open, while the time of sox includes reading and writing its files.
 */
#include "app/effects/QMAmplifyAction.h"
#include "app/effects/QMNormalizeAction.h"
#include "app/effects/QMReverseAction.h"
#include "app/effects/QMSoundTouchAction.h"
#include "app/formats/QMWaveFormat.h"
#include "framework/formats/QMSoundFormatReader.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMTaskController.h"
#include "platform/system/UserDefaults.h"
#include "tests/bench/Bench.h"

#include <QProcess>
#include <cmath>

static QString waveFile() { return hourOfSound() + ".wav"; }

std::shared_ptr<QMTrack> trackOfHour() {
    // The editor's default.
    platform::UserDefaults::standard().setValue("QMMaxRAMUsage", 1024);
    // The file has no header, so sox must be told its layout.
    const QStringList raw = {"-t", "raw", "-e", "signed", "-b", "16", "-c", "2", "-r", "44100"};
    QProcess::execute("sox", raw + QStringList{hourOfSound(), waveFile()});
    QVariantMap metadata;
    const auto tracks = QMWaveFormat().reader()->readSoundFromFile(waveFile(), metadata,
                                                                   *QMTaskController::taskWithName("Open"));
    if (!tracks)
        qFatal("%s", qPrintable(tracks.error().text));
    return tracks->front();
}

void compareEffect(const QMTrack &hour, const QMStandardBatchAction &action, const QStringList &soxEffect) {
    const auto apply = [&] {
        // Each run changes a fresh copy; otherwise the effect would pile up on the result of the
        // run before.
        const auto changed = hour.duplicateTrack();
        const auto task = QMTaskController::taskWithName(action.title());
        if (!action.applyTo(*changed, {}, *task))
            qFatal("It could not be done");
    };
    // sox expects its effects after the output file, so they are appended last. -D turns off
    // dithering, which would be extra work.
    compare(qPrintable(action.title() + " an hour of stereo"), apply,
            {{"sox", QStringList{"-D", "-V1", waveFile(), resultFile() + ".wav"} + soxEffect}});
}

void benchEffects() {
    const auto hour = trackOfHour();
    QMAmplifyAction amplify;
    amplify.setSettings(QVariantMap{{"level", 0.5}});
    compareEffect(*hour, amplify, {"vol", "0.5"});
    QMNormalizeAction normalize;
    compareEffect(*hour, normalize, {"gain", "-n"});
    normalize.setSettings(QVariantMap{{"level", 0.5}, {"ref", 1}});
    compareEffect(*hour, normalize, {"gain", "-n"});
    compareEffect(*hour, QMReverseAction(), {"reverse"});
    QMSoundTouchAction stretch;
    for (const int quality : {0, 1}) {
        // The speed is set as a logarithm to base 2: log2(1.25) is about 0.32, and sox takes the
        // factor 1.25 itself.
        stretch.setSettings(QVariantMap{{"logspeed", std::log2(1.25)}, {"quality", quality}});
        compareEffect(*hour, stretch, {"tempo", "1.25"});
    }
}
