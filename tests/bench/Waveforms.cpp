#include "app/display/QMSoundView.h"
#include "framework/model/QMDataFragment.h"
#include "framework/model/QMSound.h"
#include "tests/bench/Bench.h"

#include <QApplication>
#include <QElapsedTimer>
#include <QVBoxLayout>
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <random>

namespace {

constexpr int Width = 3840, Height = 1800, Tracks = 4, Frames = 300;
constexpr int64_t Rate = 44100;

/// Returns stereo sound of many fragments, like one that was recorded or read from a file.
QMSoundData soundOf(int64_t seconds) {
    constexpr int64_t Part = 5 * Rate;
    static const auto fragments = [] {
        std::minstd_rand random;
        std::vector<std::shared_ptr<const QMDataFragment>> fragments(60);
        std::vector<int16_t> samples(size_t(Part) * 2);
        for (auto &fragment : fragments) {
            for (size_t i = 0; i < samples.size(); i++)
                samples[i] = int16_t(double(int16_t(random() >> 8)) * std::sin(double(i) * 2e-5));
            fragment = QMDataFragment::store({double(Rate), 2, 2}, samples.data(), Part);
        }
        return fragments;
    }();
    std::vector<std::shared_ptr<const QMDataFragment>> all;
    for (int64_t i = 0; i < seconds * Rate / Part; i++)
        all.push_back(fragments[size_t(i) % fragments.size()]);
    return {{double(Rate), 2, 2}, all};
}

/// A window with tracks on a big screen.
struct Window : QWidget {
    std::vector<QMSoundView *> views;

    explicit Window(const QMSoundData &data) {
        auto *column = new QVBoxLayout(this);
        column->setContentsMargins({});
        column->setSpacing(0);
        for (int i = 0; i < Tracks; i++) {
            views.push_back(new QMSoundView);
            views.back()->setSound(QMSound::soundWithData(data));
            // Draws with all peaks at once, so that the time includes work that is usually done in the
            // background.
            views.back()->setPatient(true);
            views.back()->setShowPlay(true);
            column->addWidget(views.back());
        }
        resize(Width, Height);
        show();
        QCoreApplication::processEvents();
    }

    void time(const char *what, const std::function<void(QMSoundView &, int)> &change) {
        std::vector<double> times;
        for (int frame = 0; frame < Frames; frame++) {
            QElapsedTimer timer;
            timer.start();
            for (QMSoundView *view : views)
                change(*view, frame);
            QEvent paint(QEvent::UpdateRequest);
            QCoreApplication::sendEvent(this, &paint);
            times.push_back(double(timer.nsecsElapsed()) * 1e-6);
        }
        std::sort(times.begin() + 1, times.end()); // the first frame draws everything
        std::printf("  %s: %.2f ms, slowest %.2f ms\n", what, times[Frames / 2], times.back());
    }
};

} // namespace

void benchWaveforms() {
    std::printf("A frame of %d stereo tracks on %d x %d pixels\n", Tracks, Width, Height);
    const std::pair<const char *, int64_t> lengths[] = {
        {"ten seconds", 10}, {"an hour", 3600}, {"ten hours", 36000}};
    for (const auto &[name, seconds] : lengths) {
        std::printf(" of %s\n", name);
        const QMSoundData data = soundOf(seconds);
        const auto length = double(data.length());
        Window window(data);
        const double part = length / 2 / Width;
        window.time("scroll", [&](QMSoundView &view, int frame) {
            view.setZoomLevel(part, frame * length / 2 / Frames);
        });
        window.time("scroll close-up", [&](QMSoundView &view, int frame) {
            view.setZoomLevel(20, length / 3 + frame * 20 * 31.0);
        });
        window.time("zoom", [&](QMSoundView &view, int frame) {
            const double zoom = length / Width * std::pow(0.05 * Width / length, double(frame) / Frames);
            view.setZoomLevel(zoom, length / 3 - zoom * Width / 3);
        });
        window.views.front()->window()->update();
        window.time("playback",
                    [&](QMSoundView &view, int frame) { view.setPlayHead(view.screenToPos(3.3 * frame)); });
    }
}
