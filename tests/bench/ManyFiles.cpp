/*
 * Times work on many files: splitting an hour into 60 parts, joining ten hours and running a batch
 * over 40 files. Test files are made before the timing starts. Runs that write a folder empty it
 * first, so that every round meets the same state, and a failure ends the program instead of
 * giving a time.
 */
#include "app/batch/BatchRun.h"
#include "app/batch/QMBatchProcessor.h"
#include "app/effects/QMNormalizeAction.h"
#include "app/exports/SegmentFiles.h"
#include "app/joining/FileJoiner.h"
#include "app/shell/Plugs.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/services/QMTaskController.h"
#include "tests/bench/Bench.h"

#include <QDir>
#include <QProcess>

/// Returns a folder with copies of a WAV file of the given length.
static QDir copies(int count, int seconds) {
    // The length is part of the name, so the 240-second and 3600-second sets stay apart.
    const QDir folder(QString("%1-%2").arg(resultFile()).arg(seconds));
    folder.mkpath(".");
    const QString first = folder.filePath("1.wav");
    QProcess::execute("sox", {"-n", "-r", "44100", "-b", "16", "-c", "2", first, "synth",
                              QString::number(seconds), "pinknoise", "vol", "0.3"});
    // Only the first file is synthesized. QFile::copy() doesn't overwrite, so copies from an
    // earlier run stay as they are.
    for (int i = 2; i <= count; i++)
        QFile::copy(first, folder.filePath(QString("%1.wav").arg(i)));
    return folder;
}

static void benchBatch() {
    const QDir folder = copies(40, 240);
    const QDir results(folder.path() + "-results");
    QMBatchProcessor processor;
    processor.actions = {std::make_shared<QMNormalizeAction>()};
    processor.format = QMSoundFormatManager::sharedInstance().formatForName("FLAC");
    if (!processor.format)
        qFatal("There is no bundle for FLAC");
    processor.location = results.path();
    const auto run = [&] {
        QDir(results).removeRecursively();
        // The rival writes here too and makes no folder itself, so this has to exist by its turn.
        results.mkpath(".");
        BatchReport report;
        runBatch(processor, {folder.path()}, report, *QMTaskController::taskWithName("Run"));
        if (!report.lines().empty())
            qFatal("%s", qPrintable(report.plainText()));
    };
    // xargs runs up to eight sox processes at once, and 1.wav becomes 1.wav.flac.
    compare(
        "Normalize 40 files of four minutes and make them FLAC", run,
        {{"sh",
          {"-c", "cd '" + folder.path() + "' && ls *.wav | xargs -P 8 -I{} sox -V1 --norm=-0.1 {} -C 5 '" +
                     results.path() + "'/{}.flac"}}});
}

static void benchJoining() {
    const QDir folder = copies(10, 3600);
    QStringList paths;
    // Names sort as text, 10.wav before 2.wav, which doesn't matter among equal copies.
    for (const QString &name : folder.entryList({"*.wav"}))
        paths += folder.filePath(name);
    compare("Join ten files of an hour",
            [&] {
                if (!joinFiles(paths, {}, *QMTaskController::taskWithName("Join")))
                    qFatal("They could not be joined");
            },
            {});
}

static void benchSplitting() {
    const SoundContents hour = {{trackOfHour()}, {}, nullptr};
    const SaveChoice flac = {QMSoundFormatManager::sharedInstance().formatForName("FLAC")};
    const auto task = [] { return QMTaskController::taskWithName("Write"); };
    const auto check = [](const platform::Result<> &written) {
        if (!written)
            qFatal("%s", qPrintable(written.error().text));
    };
    std::vector<Segment> minutes;
    // Each minute ends where the next begins, and the last ends at 60 * 60 * 44100 = 158'760'000,
    // the end of the hour. The 64-bit index keeps the products in 64 bits.
    for (int64_t i = 0; i < 60; i++)
        minutes.push_back({i * 60 * 44100, (i + 1) * 60 * 44100, QString::number(i)});
    const QString folder = resultFile() + "-parts";
    compare("Split an hour into 60 FLAC files",
            [&] {
                QDir(folder).removeRecursively();
                // The rival here is the editor itself writing the hour as one file, which shows
                // what the splitting costs.
                check(writeSegments(hour, minutes, folder, flac, false, *task()));
            },
            {{"one file", {}, [&] { check(writeContents(hour, resultFile() + ".flac", flac, *task())); }}});
}

void benchManyFiles() {
    // Has to come first, because the FLAC format is looked up by name in the benchmarks below.
    loadPlugs();
    benchSplitting();
    benchJoining();
    benchBatch();
}
