#include "app/analysis/live/LiveWindows.h"

#include "app/analysis/live/LiveInput.h"
#include "app/analysis/live/QMOscilloscopeView.h"
#include "app/analysis/live/QMRTAView.h"
#include "app/analysis/live/QMRTWView.h"
#include "app/analysis/live/QMRealTimeCapture.h"
#include "app/analysis/live/QMWaterfallController.h"
#include "app/analysis/live/QMWaterfallView.h"
#include "app/document/QMSoundDocument.h"
#include "framework/inputs/QMLocalStreamSource.h"
#include "tests/support/Hands.h"
#include "tests/support/Playing.h"

#include <QComboBox>
#include <cmath>
#include <numbers>

void loadAnalysis();

namespace {

struct LiveWindows : testing::Test {
    LiveWindows() { [[maybe_unused]] static const bool loaded = (loadAnalysis(), true); }

    void hearTone(double frequency, double level = 1) {
        devices.setSound("microphone", [=](int, int64_t frame) {
            return float(level * std::sin(2 * std::numbers::pi * frequency * double(frame) / 48000));
        });
    }
    /// Lets so many seconds of sound arrive, and waits until the windows can show them.
    void pass(double seconds) {
        const auto capture = QMRealTimeCapture::forInput(defaultDevice(QMChannelMap::Input));
        const int64_t before = capture->position();
        devices.run(seconds);
        const double wanted = (seconds - 0.05) * QMRealTimeCapture::Rate;
        EXPECT_TRUE(comesTrue([&] { return double(capture->position() - before) > wanted; }));
    }
    static QImage pictureOf(QMRealTimeController &window) { return window.view().grab().toImage(); }

    FakeDevices devices;
};

int loudColumns(const QMRTWaveformInstance &window) {
    const auto &peaks = static_cast<QMRTWView &>(window.view()).peaks();
    int loud = 0;
    for (size_t i = 0; i < peaks.count(); ++i)
        loud += peaks[i] && (*peaks[i])[1] > 0.3F;
    return loud;
}

/// Returns how much all pixels differ on average, from 0 to 255.
double differenceOf(const QImage &one, const QImage &other) {
    double sum = 0;
    for (int y = 0; y < one.height(); ++y)
        for (int x = 0; x < one.width(); ++x)
            sum += std::abs(qGray(one.pixel(x, y)) - qGray(other.pixel(x, y)));
    return sum / one.width() / one.height();
}

} // namespace

TEST_F(LiveWindows, ShareAStreamAndNeedNoneWhileTheyAreHidden) {
    QMOscilloscope oscilloscope;
    QMRealTimeSpectrum spectrum;
    QMRTA bands;
    QMRTWaveformInstance waveform;
    QMWaterfallController waterfall;
    const std::vector<QWidget *> windows = {&oscilloscope, &spectrum, &bands, &waveform, &waterfall};
    for (int round = 0; round < 3; ++round) {
        for (QWidget *window : windows)
            window->show();
        pass(0.3);
        EXPECT_EQ(devices.users("microphone"), 1);
        for (QWidget *window : windows)
            window->close();
        EXPECT_EQ(devices.users("microphone"), 0);
    }
}

TEST_F(LiveWindows, AToneLightsItsBandAlone) {
    QMRTA window;
    window.settings().setValue("speed", 3);
    window.show();
    const auto &view = static_cast<QMRTAView &>(window.view());
    for (int band = 6; band < 30; ++band) {
        hearTone(22050 * std::exp2((band + 0.5) / 3 - 10));
        pass(0.3);
        for (int i = 0; i < 12; ++i)
            window.view().advance(*QMRealTimeCapture::forInput(window.input().input()));
        for (int other = 0; other < 30; ++other) {
            if (other == band)
                EXPECT_NEAR(view.level(band), 0, 0.5) << band;
            else
                EXPECT_LT(view.level(other), -20) << band << " lights " << other;
        }
    }
}

TEST_F(LiveWindows, AToneStandsStill) {
    QMOscilloscope window;
    window.show();
    for (const double frequency : {50.0, 440.0}) {
        hearTone(frequency, 0.8);
        pass(0.5);
        const QImage first = pictureOf(window);
        for (int i = 0; i < 5; ++i) {
            pass(0.137);
            EXPECT_LT(differenceOf(first, pictureOf(window)), 0.2) << frequency;
        }
    }
}

TEST_F(LiveWindows, ASpectrumHasNoTonesFromAboveItsRange) {
    QMRealTimeSpectrum window;
    window.show();
    pass(0.5);
    const QImage silence = pictureOf(window);
    hearTone(15000);
    pass(0.5);
    EXPECT_LT(differenceOf(silence, pictureOf(window)), 0.01);
    hearTone(1000);
    pass(0.5);
    EXPECT_GT(differenceOf(silence, pictureOf(window)), 1);
}

TEST_F(LiveWindows, ASingleClickInAMinuteIsSeen) {
    devices.setSound("microphone", [](int, int64_t frame) { return frame == 700'001 ? 1.0F : 0.0F; });
    QMRTWaveformInstance waveform;
    waveform.resize(1400, 400);
    waveform.show();
    QMWaterfallController waterfall;
    waterfall.show();
    for (int i = 0; i < 4; ++i)
        // The main thread draws nothing meanwhile.
        pass(15);

    EXPECT_EQ(loudColumns(waveform), 1);
    int clicks = 0;
    const auto &columns = waterfall.view().columns();
    for (size_t i = 0; i < columns.count(); ++i)
        clicks += columns[i] && columns[i]->at(256) > -80;
    EXPECT_GE(clicks, 1);
    EXPECT_LE(clicks, 2) << "blocks overlap";
}

TEST_F(LiveWindows, ShowWhatADocumentPlays) {
    std::vector<float> loud(96000, 0.5F);
    const auto document = QMSoundDocument::documentFromTracks({trackOf(dataOf(loud, 1, 48000))}, "Song");
    document->setSaved(document->state());
    QMRTWaveformInstance window;
    window.show();
    auto *list = window.input().findChild<QComboBox *>();
    EXPECT_TRUE(comesTrue([&] { return list->findText("Song") >= 0; }));
    list->setCurrentIndex(list->findText("Current document"));
    Q_EMIT list->activated(list->currentIndex());

    EXPECT_EQ(platform::perform({.command = "playSound:"}, document.get()), platform::CommandState::Enabled);
    // Sound passes about as fast as in real time, since the player's other threads would be too late
    // otherwise.
    const auto isSeen = [&] {
        devices.run(0.01);
        QTest::qWait(5);
        return loudColumns(window) > 0;
    };
    EXPECT_TRUE(comesTrue(isSeen));
    devices.runWhile([&] { document->close(); });
    // Messages of the document that are still on their way must not bring it back.
    QTest::qWait(20);
    EXPECT_LT(list->findText("Song"), 0);
}

TEST_F(LiveWindows, TellWhyNothingIsHeard) {
    QMOscilloscope window;
    window.show();
    pass(0.5);
    const QImage silence = pictureOf(window);
    const auto capture = QMRealTimeCapture::forInput(window.input().input());
    EXPECT_EQ(capture->problem(), "");
    devices.unplug("microphone");
    devices.run(2);
    EXPECT_TRUE(comesTrue([&] { return capture->problem().contains("is not connected"); }));
    EXPECT_GT(differenceOf(silence, pictureOf(window)), 0.1);
}

TEST_F(LiveWindows, FillTheScreenUntilAKeyIsPressed) {
    QMOscilloscope window;
    activate(window);
    click(window.findChild<QAbstractButton *>("stereo"));
    QTest::keyClick(&window, Qt::Key_Space);
    EXPECT_TRUE(window.input().isHeld()) << "whatever was clicked before";
    QTest::keyClick(&window, Qt::Key_Space);
    platform::perform({.command = "goFullScreen:"}, &window);
    EXPECT_NE(window.view().window(), &window);
    EXPECT_EQ(window.view().size(), window.screen()->size());
    QTest::keyClick(window.view().window(), Qt::Key_Space);
    EXPECT_TRUE(window.input().isHeld());
    QTest::keyClick(window.view().window(), Qt::Key_F11);
    EXPECT_EQ(window.view().window(), &window);
}
