#include "app/formats/QMWaveFormat.h"
#include "framework/formats/QMSoundFormatReader.h"
#include "framework/formats/QMSoundFormatWriter.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMSoundReader.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMTaskController.h"
#include "platform/system/UserDefaults.h"
#include "tests/bench/Bench.h"

#include <QProcess>

static QMSoundFormat::Tracks open(const QString &path, QVariantMap &metadata) {
    const auto tracks =
        QMWaveFormat().reader()->readSoundFromFile(path, metadata, *QMTaskController::taskWithName("Open"));
    if (!tracks)
        qFatal("%s", qPrintable(tracks.error().text));
    return *tracks;
}

void benchWaveFiles() {
    // The editor's default.
    platform::UserDefaults::standard().setValue("QMMaxRAMUsage", 1024);
    const QString wave = hourOfSound() + ".wav", copy = resultFile() + ".wav";
    QProcess::execute(
        "sox", {"-t", "raw", "-e", "signed", "-b", "16", "-c", "2", "-r", "44100", hourOfSound(), wave});
    const std::vector<Rival> rivals = {{"sox", {"-V1", wave, copy}}};

    compare(
        "Open an hour of stereo and draw its waveform",
        [&] {
            QVariantMap metadata;
            std::vector<QMPeak> waveform(2000 * 2);
            const QMSoundData data = open(wave, metadata).front()->sound()->data();
            std::vector<int64_t> columns;
            for (int i = 0; i <= 2000; i++)
                columns.push_back(data.length() * i / 2000);
            data.summarise(columns, waveform.data());
        },
        rivals);

    QVariantMap metadata;
    const QMSoundFormat::Tracks tracks = open(wave, metadata);
    compare("Append it to a sound of floats",
            [&] {
                const auto sound = QMSound::soundWithQuality({44100, 4, 2});
                if (!sound->appendSource(QMSoundReader::readSound(tracks.front()->sound())))
                    qFatal("It could not be stored");
            },
            {{"sox", {"-V1", wave, "-t", "f32", resultFile()}}});
    const auto save = [&] {
        if (!QMWaveFormat().writer()->writeTracks(tracks, copy, metadata,
                                                  *QMTaskController::taskWithName("Save")))
            qFatal("It could not be saved");
    };
    compare("Save it", save, rivals);
    const auto &track = tracks.front();
    if (!track->clear({100'000, 101'000}, nullptr, {}))
        qFatal("Nothing could be cut");
    compare("Save it after a cut near its start", save, rivals);
}
