#include "app/analysis/QMSonogramView.h"
#include "app/analysis/QMSpectrumView.h"
#include "platform/system/UserDefaults.h"
#include "tests/app/roads/Roads.h"

#include <QClipboard>
#include <QSlider>
#include <cmath>

namespace {

/// Tests with two seconds of a tone of 702 Hz and a fainter one of 7 kHz.
struct AnalysisRoads : Roads {
    AnalysisRoads() {
        std::vector<float> samples;
        for (int i = 0; i < 88'200; i++)
            samples.push_back(0.5F * std::sin(float(i) / 10) + 0.01F * std::sin(float(i)));
        activate(*tone(samples)->window());
    }
    ~AnalysisRoads() override {
        for (const char *key : {"QMSpectrumLogScale", "QMSpectrumGain"})
            platform::UserDefaults::standard().setValue(key, {});
    }

    std::shared_ptr<QMSoundDocument> tone(const std::vector<float> &samples) {
        return _tone = QMSoundDocument::documentFromTracks({trackOf(dataOf(samples))}, "Tone");
    }
    /// Chooses an entry of the Analysis menu and returns the view of the document that opens.
    template <class View> View *opened(const QString &entry) {
        const size_t before = Documents::shared().all().size();
        choose(*_tone->window(), "Analysis", entry);
        if (entry.endsWith("..."))
            click(dialogInFront(), "OK");
        EXPECT_TRUE(comesTrue([&] { return Documents::shared().all().size() > before; }));
        activate(*Documents::shared().all().back()->window());
        return Documents::shared().all().back()->window()->findChild<View *>();
    }

    std::shared_ptr<QMSoundDocument> _tone;
};

} // namespace

TEST_F(AnalysisRoads, ReadASpectrumAndEnlargeItsSmallPeaks) {
    const auto *view = opened<QMSpectrumView>("Spectrum...");
    QWidget *window = view->window();
    const auto place = [&](double frequency) {
        const double x = frequency / 22'050 * view->width();
        return view->mapTo(window, QPoint(int(x), view->height() / 2));
    };
    QString readOut;
    QObject::connect(view, &QMSpectrumView::pointed, window, [&](const QString &text) { readOut = text; });
    QTest::mouseMove(window->windowHandle(), place(700));
    EXPECT_EQ(readOut, "701.9 Hz / -6.0 dB");

    const auto heightAt = [&](double frequency) {
        const QImage picture = window->grab().toImage();
        const QRgb ground = picture.pixel(place(21'000));
        int y = 0;
        for (QPoint at = place(frequency);
             picture.pixel(at + QPoint(0, view->height() / 2 - 3 - y)) != ground;)
            y++;
        return y;
    };
    click(window, "Settings");
    click(dialogInFront(), "Linear");
    const int before = heightAt(7018);
    QTest::keyClick(dialogInFront()->findChild<QSlider *>(), Qt::Key_End);
    EXPECT_GT(heightAt(7018), before + 50);
    QTest::keyClick(dialogInFront(), Qt::Key_Escape);
}

TEST_F(AnalysisRoads, CopyStatisticsWhileAnotherDocumentIsOpen) {
    choose(*_tone->window(), "Analysis", "Statistics");
    ASSERT_TRUE(comesTrue([] { return dialogInFront(); }));
    QTest::keyClick(dialogInFront()->windowHandle(), Qt::Key_C, Qt::ControlModifier);
    EXPECT_TRUE(QGuiApplication::clipboard()->text().contains("Peak amplitude\t-5.9 dB"));
    QTest::keyClick(dialogInFront(), Qt::Key_Escape);
}

TEST_F(AnalysisRoads, FindAPlaceInTheSoundFromItsSonogram) {
    auto *view = opened<QMSonogramView>("Sonogram");
    click(view);
    EXPECT_TRUE(comesTrue([&] { return QApplication::activeWindow() == _tone->window(); }));
    EXPECT_NEAR(double(_tone->currentTrack()->sound()->selection().start()), 44'100, 1000);
}
