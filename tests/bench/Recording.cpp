#include "app/recording/QMSoundRecorder.h"
#include "tests/bench/Bench.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <QTimer>
#include <cstdio>
#include <deque>
#include <sys/resource.h>

static double usedSeconds() {
    rusage usage = {};
    getrusage(RUSAGE_SELF, &usage);
    const auto seconds = [](const timeval &time) { return double(time.tv_sec) + double(time.tv_usec) / 1e6; };
    return seconds(usage.ru_utime) + seconds(usage.ru_stime);
}

static void wait(int seconds) {
    QEventLoop loop;
    QTimer::singleShot(1000 * seconds, &loop, &QEventLoop::quit);
    loop.exec();
}

/// Makes four recordings of the default input at the same time. Does nothing without an input.
void benchRecording() {
    constexpr int Recorders = 4, Seconds = 10;
    std::deque<QMSoundRecorder> recorders(Recorders);
    for (QMSoundRecorder &recorder : recorders) {
        recorder.setQuality({48000, 3, 2});
        recorder.setInputDevice(QMDeviceDescription::systemDefault(QMChannelMap::Input));
        if (!recorder.startRunning())
            return void(std::puts("recording: there is no input"));
        recorder.startRecording();
    }
    wait(2);
    const double before = usedSeconds();
    wait(Seconds);
    std::printf("recording: %.2f %% of a core for each of %d recorders\n",
                (usedSeconds() - before) / Seconds / Recorders * 100, Recorders);
}
