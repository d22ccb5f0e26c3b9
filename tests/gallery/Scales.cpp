#include "tests/gallery/Scales.h"

#include "app/display/QMGenericScaleView.h"
#include "app/display/QMScaleView.h"
#include "app/display/QMViewController.h"
#include "app/markers/QMMarkerView.h"
#include "app/window/QMMoverView.h"
#include "app/window/QMNavigationDelegate.h"
#include "app/window/QMScrubberController.h"
#include "app/window/QMScrubberView.h"
#include "app/window/QMWholeSoundView.h"
#include "framework/controls/QMNotificationView.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"

#include <QBoxLayout>
#include <QCoreApplication>
#include <QEventLoop>
#include <QGridLayout>
#include <QTimer>
#include <cmath>
#include <random>

namespace {

constexpr int rate = 44100;
constexpr int64_t length = int64_t(180) * rate;

/// Something like words with pauses between them.
std::shared_ptr<QMTrack> speech(unsigned seed, int64_t frames) {
    std::mt19937 random(seed);
    std::vector<int16_t> samples;
    samples.reserve(size_t(frames));
    while (int64_t(samples.size()) < frames) {
        const double loudness = double(random() % 26000), word = 4000 + double(random() % 40000);
        for (int index = 0; index < word && int64_t(samples.size()) < frames; ++index)
            samples.push_back(
                int16_t(loudness * std::pow(std::sin(M_PI * index / word), 2) * std::sin(index * 0.05)));
        samples.resize(std::min(size_t(frames), samples.size() + random() % 20000));
    }
    return QMTrack::trackForSound(QMSound::soundWithData(
        QMSoundData::store(QMSoundQuality(rate, 2, 1), samples.data(), int64_t(samples.size()))));
}

struct Window : QWidget, QMViewController {
    double leftPos() const override { return 40.0 * rate; }
    double rightPos() const override { return 75.0 * rate; }
    void scrollTo(double) override {}
    void scrollTo(double, double) override {}
    void scrollBy(double) override {}
    void showPosition(int64_t, double) override {}
    void moveToSelection() override {}
    void editMarker(const QMMarker &) override {}
};

} // namespace

QWidget *scales() {
    auto *window = new Window;
    window->setAttribute(Qt::WA_DeleteOnClose);
    window->resize(1000, 420);
    auto *column = new QVBoxLayout(window);
    column->setContentsMargins({});
    column->setSpacing(0);

    QMMarkerList::Markers markers;
    const char *const names[] = {"Intro", "Verse 1", "Chorus", "A rather long name of a bridge",
                                 "Solo",  "Out"};
    for (int index = 0; index < 6; ++index)
        markers.push_back({names[index], (38 + index * index * 2) * int64_t(rate), index});
    const auto list = std::make_shared<QMMarkerList>(markers);

    auto *overview = new QMWholeSoundView;
    overview->setFixedHeight(110);
    const auto first = speech(1, length), second = speech(2, length / 2);
    second->setOffset(length / 4);
    overview->addTrack(first, 0);
    overview->addTrack(second, 1);
    overview->setMarkers(list);
    overview->setController(window);
    overview->setPlayHead(int64_t(52.3 * rate));
    column->addWidget(overview);
    column->addWidget(new QMMoverView(overview));

    const double zoom = (window->rightPos() - window->leftPos()) / 1000;
    auto *strip = new QMMarkerView;
    strip->setMarkers(list);
    strip->setZoomLevel(zoom, window->leftPos());
    column->addWidget(strip);
    for (const double closer : {1.0, 30.0, 20000.0}) {
        auto *ruler = new QMScaleView;
        ruler->setZoomLevel(zoom / closer, closer > 1 ? -15 * zoom / closer : window->leftPos());
        ruler->setSelection({int64_t(60 * rate), int64_t(64.5 * rate)});
        ruler->setPlayHead(closer > 1 ? int64_t(300 * zoom / closer) : int64_t(52.3 * rate));
        column->addWidget(ruler);
        column->addSpacing(closer > 1 ? 10 : 30);
    }

    auto *scrubber = new QMScrubberView;
    column->addWidget(scrubber, 0, Qt::AlignHCenter);
    auto *controller = new QMScrubberController(*window, window);
    controller->setScrubber(scrubber);
    controller->setTracks({first, second});
    controller->setPlayHead(int64_t(52.3 * rate));
    column->addStretch();
    auto *owner = new QWidget;
    owner->setFixedSize(300, 70);
    column->addWidget(owner, 0, Qt::AlignHCenter);
    (new QMNotificationView(owner, 5, QCoreApplication::translate("Gallery", "Wait for sound")))->show();
    window->show();
    QEventLoop loop; // until the waveforms are there
    QTimer::singleShot(1000, &loop, &QEventLoop::quit);
    loop.exec();
    return window;
}

QWidget *axes() {
    auto *window = new QWidget;
    window->setAttribute(Qt::WA_DeleteOnClose);
    window->resize(600, 400);
    auto *grid = new QGridLayout(window);
    const auto axis = [](double min, double max, bool logarithmic, const char *unit) {
        auto *axis = new QMGenericScaleView;
        axis->setMin(min);
        axis->setMax(max);
        axis->setLogarithmic(logarithmic);
        axis->setLabel([unit](double value, double) { return QString::number(value) + unit; });
        return axis;
    };
    auto *plot = new QWidget;
    plot->setAutoFillBackground(true);
    plot->setBackgroundRole(QPalette::Base);
    grid->addWidget(axis(20, 20000, true, ""), 0, 0);
    grid->addWidget(axis(-1, 1, false, ""), 0, 1);
    grid->addWidget(plot, 0, 2);
    grid->addWidget(axis(0, 120, false, " ms"), 1, 2);
    grid->addWidget(axis(20, 20000, true, " Hz"), 2, 2);
    grid->setColumnStretch(2, 1);
    grid->setRowStretch(0, 1);
    grid->setSpacing(0);
    window->show();
    return window;
}

QWidget *navigator() {
    auto *palette = new QMNavigationDelegate;
    palette->setAttribute(Qt::WA_DeleteOnClose);
    palette->show();
    return palette;
}
