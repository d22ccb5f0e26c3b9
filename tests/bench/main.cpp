#include "app/shell/QMVelmoraApplication.h"
#include "tests/bench/Bench.h"

#include <QElapsedTimer>
#include <QFile>
#include <QProcess>
#include <QTemporaryDir>
#include <algorithm>
#include <cstdio>
#include <random>

static QString folder() {
    static const QTemporaryDir folder;
    return folder.path();
}

QString resultFile() { return folder() + "/result"; }

QString hourOfSound() {
    const QString path = folder() + "/hour";
    if (QFile::exists(path))
        return path;
    QByteArray second(44100 * 4, Qt::Uninitialized);
    std::minstd_rand random;
    std::generate(second.begin(), second.end(), [&random] { return char(random() >> 8); });
    QFile file(path);
    bool written = file.open(QFile::WriteOnly);
    for (int i = 0; i < 3600; i++)
        written = written && file.write(second) == second.size();
    if (!written)
        qFatal("There is no room for an hour of sound in %s", qPrintable(folder()));
    return path;
}

static double secondsOf(const std::function<void()> &work) {
    double best = 1e9;
    for (int i = 0; i < 3; i++) {
        QFile::remove(resultFile());
        QElapsedTimer timer;
        timer.start();
        work();
        best = std::min(best, double(timer.nsecsElapsed()) * 1e-9);
    }
    return best;
}

void compare(const char *what, const std::function<void()> &ours, const std::vector<Rival> &rivals) {
    const double seconds = secondsOf(ours);
    std::printf("%s: %.2f s", what, seconds);
    for (const Rival &rival : rivals) {
        const double others = secondsOf([&rival] {
            if (rival.work)
                rival.work();
            else if (QProcess::execute(rival.name, rival.arguments) != 0)
                qFatal("%s failed", qPrintable(rival.name));
        });
        std::printf(", %.2f of %s (%.2f s)", seconds / others, qPrintable(rival.name), others);
    }
    std::puts("");
}

/// Says how fast the editor is, as a part of the time that other programs take for the same on this machine.
int main(int argc, char **argv) {
    qputenv("XDG_CONFIG_HOME", folder().toUtf8()); // the user's settings stay as they are
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QMVelmoraApplication application(argc, argv);
    benchWaveforms();
    benchWaveFiles();
    benchEffects();
    benchRepair();
    benchRateConversion();
    benchTransform();
    benchCodecTools();
}
