#include "app/shell/QMVelmoraApplication.h"
#include "platform/events/Threads.h"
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
    QFile::remove(resultFile());
    QElapsedTimer timer;
    timer.start();
    work();
    return double(timer.nsecsElapsed()) * 1e-9;
}

static void run(const Rival &rival) {
    if (rival.work)
        rival.work();
    else if (QProcess::execute(rival.name, rival.arguments) != 0)
        qFatal("%s failed", qPrintable(rival.name));
}

void compare(const char *what, const std::function<void()> &ours, const std::vector<Rival> &rivals) {
    constexpr int Rounds = 5; // in turns, since other programs may keep the machine busy for a while
    double best = 1e9;
    std::vector<double> others(rivals.size(), best);
    for (int round = 0; round < Rounds; round++) {
        // The editor also works on a thread beside the main one.
        best = std::min(best, secondsOf([&] {
                            const platform::Completion done;
                            platform::async([&ours, done] {
                                ours();
                                done.finish();
                            });
                            done.wait();
                        }));
        for (size_t i = 0; i < rivals.size(); i++)
            others[i] = std::min(others[i], secondsOf([&] { run(rivals[i]); }));
    }
    std::printf("%s: %.2f s", what, best);
    for (size_t i = 0; i < rivals.size(); i++)
        std::printf(", %.2f of %s (%.2f s)", best / others[i], qPrintable(rivals[i].name), others[i]);
    std::puts("");
}

static const std::pair<const char *, void (*)()> Benches[] = {
    {"waveforms", benchWaveforms}, {"files", benchWaveFiles},      {"effects", benchEffects},
    {"filters", benchFilters},     {"rates", benchRateConversion}, {"transform", benchTransform},
    {"codecs", benchCodecTools},   {"analysis", benchAnalysis},    {"repair", benchRepair},
    {"many", benchManyFiles},      {"markers", benchMarkers},      {"recording", benchRecording},
    {"units", benchUnits},         {"open", benchOpenFiles}};

/// Prints how long the editor takes, as a part of the time that other programs take for the same on this
/// machine. The arguments name the subjects to measure; without any, all are measured.
int main(int argc, char **argv) {
    // Leaves the user's settings as they are.
    qputenv("XDG_CONFIG_HOME", folder().toUtf8());
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QMVelmoraApplication application(argc, argv);
    const QStringList wanted = QCoreApplication::arguments().mid(1);
    for (const auto &[name, bench] : Benches)
        if (wanted.isEmpty() || wanted.contains(name))
            bench();
}
