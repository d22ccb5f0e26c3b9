#include "tests/gallery/Waveforms.h"

#include "app/display/QMSoundView.h"
#include "app/document/QMSoundDocument.h"
#include "tests/support/Samples.h"

#include <QEventLoop>
#include <QGridLayout>
#include <QProcess>
#include <QTimer>

namespace {

/// Made by sox: stereo, 16 bits, 44.1 kHz.
QMSoundData made(const char *effects) {
    QProcess sox;
    sox.start("sox", QString("-R -n -t raw -r 44100 -e signed -b 16 -c 2 - ").append(effects).split(' '));
    sox.waitForFinished(-1);
    const QByteArray samples = sox.readAllStandardOutput();
    return QMSoundData::store({44100, 2, 2}, samples.data(), samples.size() / 4);
}

/// Words of noise and a low voice, with pauses between them.
QMSoundData speech() {
    return made("synth 0.35 pinknoise synth 0.35 sawtooth mix 110-140 fade q 0.05 0.35 0.25 lowpass 900 "
                "pad 0 0.12 repeat 2 gain -n -4 pad 0 0.5 repeat 9 tremolo 0.31 85");
}

/// Chords that are struck and fade away.
QMSoundData music() {
    return made("synth 1.2 pluck C3 pluck G3 fade t 0 1.2 0.4 repeat 3 gain -n -2 tremolo 0.2 40 "
                "echo 0.8 0.8 90 0.3 repeat 3");
}

} // namespace

QWidget *waveforms() {
    auto *window = new QWidget;
    window->setAttribute(Qt::WA_DeleteOnClose);
    window->resize(1200, 720);
    auto *grid = new QGridLayout(window);
    int row = 0;
    for (const QMSoundData &data : {speech(), music(), made("trim 0 20 vol 0")}) {
        int column = 0;
        for (const double frames : {double(data.length()), 40000.0, 900.0, 40.0}) {
            auto *view = new QMSoundView;
            const auto sound = QMSound::soundWithData(data);
            view->setSound(sound);
            view->setPatient(true);
            const double middle = double(data.length()) * 0.42, zoom = frames / 270;
            view->setZoomLevel(zoom, frames == double(data.length()) ? -10 * zoom : middle);
            view->setActive(column % 2 == 0);
            sound->setSelection({int64_t(middle + frames * 0.3), int64_t(middle + frames * 0.6),
                                 uint16_t(column % 2 ? 1 : 3)});
            grid->addWidget(view, row, column++);
        }
        row++;
    }
    window->show();
    return window;
}

void loadSoundWindow();

QWidget *soundWindow() {
    loadSoundWindow();
    const auto document =
        QMSoundDocument::documentFromTracks({trackOf(speech()), trackOf(music())}, "Interview", {},
                                            {{"Anna", 44100, 1}, {"The Dog", 120'000, 2}});
    document->setSaved(document->state()); // closing asks nothing
    document->currentTrack()->sound()->setSelection({60'000, 110'000});
    QWidget *window = document->window();
    window->resize(1100, 640);
    for (auto *view : window->findChildren<QMSoundView *>())
        view->setPatient(true);
    QEventLoop loop; // until the overview is there, too
    QTimer::singleShot(500, &loop, &QEventLoop::quit);
    loop.exec();
    return window;
}
