#include "app/effects/QMAmplifyAction.h"
#include "app/effects/QMNormalizeAction.h"
#include "app/effects/QMReverseAction.h"
#include "app/formats/QMWaveFormat.h"
#include "framework/formats/QMSoundFormatReader.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMTaskController.h"
#include "platform/system/UserDefaults.h"
#include "tests/bench/Bench.h"

#include <QProcess>

static std::shared_ptr<QMTrack> open(const QString &path) {
    QVariantMap metadata;
    const auto tracks =
        QMWaveFormat().reader()->readSoundFromFile(path, metadata, *QMTaskController::taskWithName("Open"));
    if (!tracks)
        qFatal("%s", qPrintable(tracks.error().text));
    return tracks->front();
}

void benchEffects() {
    platform::UserDefaults::standard().setValue("QMMaxRAMUsage", 1024); // as the editor comes
    const QString wave = hourOfSound() + ".wav", copy = resultFile() + ".wav";
    const QStringList raw = {"-t", "raw", "-e", "signed", "-b", "16", "-c", "2", "-r", "44100"};
    QProcess::execute("sox", raw + QStringList{hourOfSound(), wave});
    const std::shared_ptr<QMTrack> track = open(wave);
    const auto compareWith = [&](const QMStandardBatchAction &action, const QStringList &effect) {
        const auto apply = [&] {
            const auto changed = track->duplicateTrack();
            const auto task = QMTaskController::taskWithName(action.title());
            if (!action.applyTo(*changed, {}, *task))
                qFatal("It could not be done");
        };
        compare(qPrintable(action.title() + " an hour of stereo"), apply,
                {{"sox", QStringList{"-D", "-V1", wave, copy} + effect}});
    };
    QMAmplifyAction amplify;
    amplify.setSettings(QVariantMap{{"level", 0.5}});
    compareWith(amplify, {"vol", "0.5"});
    QMNormalizeAction normalize;
    compareWith(normalize, {"gain", "-n"});
    normalize.setSettings(QVariantMap{{"level", 0.5}, {"ref", 1}});
    compareWith(normalize, {"gain", "-n"});
    compareWith(QMReverseAction(), {"reverse"});
}
