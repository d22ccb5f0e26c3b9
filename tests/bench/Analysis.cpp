/*
 * Times the statistics and the mean spectrum of an hour, then a sonogram of ten hours. All of them
 * work on the sound that hour() reads from the raw file, and the ten hours are joined from it
 * beforehand, so neither reading nor joining is part of the times.
 */
#include "app/analysis/SonogramColumns.h"
#include "app/analysis/Spectrum.h"
#include "app/analysis/Statistics.h"
#include "framework/model/QMDataFragment.h"
#include "framework/services/QMTaskController.h"
#include "tests/bench/Bench.h"

#include <QFile>
#include <QProcess>

/// Returns the hour in fragments of a minute, as a sound has them that was read from a file.
static QMSoundData hour() {
    constexpr int64_t Part = 60 * 44100;
    const QMSoundQuality quality(44100, 2, 2);
    QFile file(hourOfSound());
    std::vector<std::shared_ptr<const QMDataFragment>> fragments;
    // Each part has 2'646'000 frames of 4 bytes, which makes 60 fragments. Part is given as the
    // length of each, so the file must hold whole minutes.
    if (file.open(QFile::ReadOnly))
        while (!file.atEnd())
            fragments.push_back(QMDataFragment::store(quality, file.read(Part * 4).constData(), Part));
    return {quality, fragments};
}

void benchAnalysis() {
    const QMSoundData data = hour();
    const auto task = std::make_shared<QMTaskController>();
    // Runs sox without showing its table on the screen.
    const auto stats = [] {
        QProcess sox;
        sox.start("sox", {"-t", "raw", "-r", "44100", "-e", "signed", "-b", "16", "-c", "2", hourOfSound(),
                          "-n", "stats"});
        // Without -1 the wait would end after 30 seconds, even if sox were still running.
        sox.waitForFinished(-1);
    };
    compare("Statistics of an hour", [&] { statisticsOf(data, {}, 4410, *task); },
            {{"sox stats", {}, stats}});
    compare("The mean spectrum of an hour",
            [&] {
                const SpectrumChoice choice = {8192, WindowFunction::Hann, SpectrumChoice::WholeSelection};
                spectrumOf(data, {}, choice, *task);
            },
            {});

    QMSoundData tenHours = data;
    for (int i = 1; i < 10; i++)
        tenHours = tenHours.joined(data);
    std::vector<int64_t> columns;
    for (int64_t column = 0; column < 1000; column++)
        columns.push_back(column);
    // A column stands for a thousandth of the length, 1'587'600 frames, so columns 0 to 999 span
    // all ten hours.
    const SonogramSource source = {tenHours, {}, double(tenHours.length()) / 1000};
    for (const bool quickly : {true, false})
        compare(quickly ? "A first sonogram of ten hours" : "The same with every frame",
                [&] { makeColumns(source, columns, quickly, false, [](int64_t, SonogramColumn &&) {}); }, {});
}
