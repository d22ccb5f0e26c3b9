#include "tests/gallery/Waveforms.h"

#include "app/display/QMSoundView.h"
#include "app/document/QMSoundDocument.h"
#include "framework/model/QMMarkerList.h"
#include "framework/services/QMUndoableMutableDictionary.h"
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

} // namespace

QMSoundData speech() {
    return made("synth 0.35 pinknoise synth 0.35 sawtooth mix 110-140 fade q 0.05 0.35 0.25 lowpass 900 "
                "pad 0 0.12 repeat 2 gain -n -4 pad 0 0.5 repeat 9 tremolo 0.31 85");
}

QMSoundData music() {
    return made("synth 1.2 pluck C3 pluck G3 fade t 0 1.2 0.4 repeat 3 gain -n -2 tremolo 0.2 40 "
                "echo 0.8 0.8 90 0.3 repeat 3");
}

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

QWidget *soundWindow() {
    const auto voice = trackOf(speech()), band = trackOf(music()), empty = trackOf(made("trim 0 20 vol 0"));
    voice->setName("Interview");
    band->setName("Music");
    band->setOffset(3 * 44100);
    empty->metadata()->setValue("collapsed", false);
    const auto gap = [](double start, double length, bool locked) {
        return QVariantMap{
            {"pos", qlonglong(start * 44100)}, {"length", qlonglong(length * 44100)}, {"locked", locked}};
    };
    QMTrackContent content = voice->content();
    for (const auto &[start, length] : {std::pair(4 * 44100, 2 * 44100), std::pair(14 * 44100, 44100)})
        content.replace({start, start}, QMSoundData::silence(content.data.quality(), length));
    const auto split = trackOf(content.data);
    split->setName("Interview");
    split->metadata()->setValue("QMGapsList",
                                QVariantList{gap(4, 2, true), gap(9, 0, false), gap(14, 1, false)});
    split->volumes()->replaceVolumesWith({{0, 1},
                                          {2 * 44100, 1.4F},
                                          {4 * 44100 - 1, 0.8F},
                                          {6 * 44100, 1},
                                          {7 * 44100, 0.3F},
                                          {9 * 44100 - 1, 1}});
    split->sound()->setSelection({10 * 44100, 12 * 44100});
    band->sound()->setSelection({6 * 44100, 6 * 44100});
    const auto document = QMSoundDocument::documentFromTracks({split, band, empty}, "Interview");
    document->markers()->addMarker({"Verse", 8 * 44100, 1});
    document->markers()->addMarker({"Chorus", 13 * 44100, 3});
    document->setCurrentTrack(split);
    document->setSaved(document->state()); // closing asks nothing

    QWidget *window = document->window();
    window->resize(1200, 720);
    for (auto *view : window->findChildren<QMSoundView *>())
        view->setPatient(true);
    QEventLoop loop; // until the overview is there, too
    QTimer::singleShot(500, &loop, &QEventLoop::quit);
    loop.exec();
    return window;
}
