/*
 * Times saving and opening ten minutes of sound in five formats against the command-line tools for
 * each. Editor and encoder get the same samples, one from a track and the other through a pipe
 * from the same raw file. Both write to the same path, and both then read from it, so saving has
 * to come before opening.
 */
#include "app/shell/Bundles.h"
#include "framework/formats/QMSoundFormat.h"
#include "framework/formats/QMSoundFormatManager.h"
#include "framework/formats/QMSoundFormatReader.h"
#include "framework/formats/QMSoundFormatWriter.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMTaskController.h"
#include "platform/base/FourChars.h"
#include "tests/bench/Bench.h"

#include <QFile>

// Reads 26'460'000 frames of 4 bytes, the first 105'840'000 bytes of the hour. The count given to
// head in benchCodecTools() must stay equal to this, or the tools would encode another length.
static std::shared_ptr<QMTrack> tenMinutes() {
    QFile file(hourOfSound());
    const int64_t frames = 600 * 44100;
    if (!file.open(QFile::ReadOnly))
        qFatal("There is no sound");
    const QByteArray samples = file.read(frames * 4);
    return QMTrack::trackForSound(
        QMSound::soundWithData(QMSoundData::store({44100, 2, 2}, samples.constData(), frames)));
}

/// Shows how much time the editor adds to that of the tools.
static void benchCodec(const QString &extension, const Rival &encoder, const Rival &decoder,
                       const QVariantMap &settings = {}) {
    const auto format = QMSoundFormatManager::sharedInstance().formatForExtension(extension);
    const auto task = QMTaskController::taskWithName("Bench");
    const QString saved = resultFile() + '.' + extension;
    // Loaded before compare() is called, so that reading the samples is not timed.
    const auto track = tenMinutes();
    compare(qPrintable("Save ten minutes as " + extension),
            [&] {
                // A failure ends the program, so a broken run can't pass for a fast one.
                if (!format->writer()->writeTracks({track}, saved, settings, *task))
                    qFatal("It could not be saved");
            },
            {encoder});
    compare(qPrintable("Open them"),
            [&] {
                QVariantMap metadata;
                if (!format->reader()->readSoundFromFile(saved, metadata, *task))
                    qFatal("They could not be opened");
            },
            {decoder});
}

void benchCodecTools() {
    // Has to come before benchCodec(), which asks the manager for each format by its extension.
    loadBundles(builtInBundles());
    const QString mp3 = resultFile() + ".mp3", opus = resultFile() + ".opus";
    const QString feed = "head -c 105840000 " + hourOfSound() + " | ";
    // The pipe and the redirection need a shell, so the program run is sh. Decoded samples go to
    // the path without an extension, which leaves the encoded file intact for the next round.
    benchCodec("mp3", {"sh", {"-c", feed + "lame -r -s 44.1 --quiet -q 2 -b 128 - " + mp3}},
               {"sh", {"-c", "mpg123 -q -e f32 -s " + mp3 + " > " + resultFile()}});
    benchCodec("opus",
               {"sh", {"-c", feed + "opusenc --quiet --raw --raw-rate 44100 --bitrate 128 - " + opus}},
               {"sh", {"-c", "opusdec --quiet --float " + opus + " - > " + resultFile()}});

    const QString flac = resultFile() + ".flac", ogg = resultFile() + ".ogg";
    // Raw samples have no header, so flac needs these in both directions. Channels, bits and rate
    // are given for encoding only, as the decoder finds them in the FLAC file.
    const QString raw = "--force-raw-format --endian=little --sign=signed ";
    benchCodec(
        "flac",
        {"sh", {"-c", feed + "flac -s -f " + raw + "--channels=2 --bps=16 --sample-rate=44100 - -o " + flac}},
        {"sh", {"-c", "flac -s -d -c " + raw + flac + " > " + resultFile()}});
    benchCodec("ogg", {"sh", {"-c", feed + "oggenc -Q -r -q 7 - -o " + ogg}},
               {"sh", {"-c", "oggdec -Q -R -o " + resultFile() + " " + ogg}});

    const QString m4a = resultFile() + ".m4a";
    // The setting selects ALAC to match the codec that ffmpeg is told to use. Its -y lets a round
    // overwrite the file of the one before.
    benchCodec(
        "m4a",
        {"sh",
         {"-c", feed + "ffmpeg -v error -y -f s16le -ar 44100 -ac 2 -i - -c:a alac -sample_fmt s16p " + m4a}},
        {"sh", {"-c", "ffmpeg -v error -i " + m4a + " -f f32le - > " + resultFile()}},
        {{"QMAVFormat-m4a-CodecID", qint64(platform::fourChars("alac"))}});
}
