/*
 * Times opening an hour of sound in five compressed formats against ffmpeg. For each format a
 * shell pipeline first encodes the hour, then the editor and ffmpeg decode the same file, which is
 * removed before the next format.
 */
#include "app/shell/Bundles.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/formats/QMSoundFormatReader.h"
#include "framework/services/QMTaskController.h"
#include "tests/bench/Bench.h"

#include <QFile>
#include <QProcess>

/// Opens an hour of a format, and compares with ffmpeg on one thread. The encoder is a shell command that
/// reads a WAV file.
static void benchOpening(const QString &extension, QString encoder) {
    const QString file = resultFile() + "-hour." + extension;
    const auto format = QMSoundFormatManager::sharedInstance().formatForExtension(extension);
    const auto task = QMTaskController::taskWithName("Bench");
    // FILE in the command becomes the real path, ending in -hour.flac for instance. sox adds a WAV
    // header for the encoder and filters the noise on the way.
    encoder = "sox -t raw -r 44100 -b 16 -c 2 -e signed " + hourOfSound() +
              " -t wav - lowpass -1 2000 gain -9 2>/dev/null | " + encoder.replace("FILE", file);
    // A pipeline returns the status of its last command, so this checks the encoder.
    if (QProcess::execute("sh", {"-c", encoder}) != 0)
        qFatal("%s could not be made", qPrintable(file));
    // The null output makes ffmpeg decode everything without writing a file.
    compare(qPrintable("Open an hour of " + extension),
            [&] {
                QVariantMap metadata;
                if (!format->reader()->readSoundFromFile(file, metadata, *task))
                    qFatal("It could not be opened");
            },
            {{"ffmpeg", {"-v", "error", "-threads", "1", "-i", file, "-f", "null", "-"}}});
    QFile::remove(file);
}

void benchOpenFiles() {
    loadBundles(builtInBundles());
    benchOpening("mp3", "lame --quiet -b 192 -q 7 - FILE");
    benchOpening("ogg", "oggenc -Q -q 5 - -o FILE");
    benchOpening("opus", "opusenc --quiet --comp 0 - FILE");
    benchOpening("flac", "flac -s - -o FILE");
    benchOpening("m4a", "ffmpeg -v error -i - -b:a 192k FILE");
}
