#include "app/display/QMSoundView.h"

#include "framework/model/QMSound.h"
#include "platform/desktop/Contrast.h"
#include "platform/system/UserDefaults.h"
#include "tests/app/display/WavePixels.h"
#include "tests/support/Hands.h"
#include "tests/support/Samples.h"

#include <QAccessible>
#include <QApplication>
#include <cmath>

static constexpr int64_t Click = 300'123;

/// Returns a sound that is quiet but for one sample.
static std::shared_ptr<QMSound> soundWithClick(int64_t length = 1'000'000) {
    std::vector<int16_t> samples(static_cast<size_t>(length));
    samples[Click] = -32768;
    return QMSound::soundWithData(dataOf(samples));
}

/// Returns the first and last columns in which the waveform reaches full scale.
static std::vector<int> fullColumns(QMSoundView &view) {
    view.setPatient(true);
    const QImage picture = view.grab().toImage();
    std::vector<int> columns;
    for (int x = 0; x < picture.width(); x++)
        if (isWave(picture.pixel(x, picture.height() - 1)))
            columns.push_back(x);
    return columns;
}

TEST(QMSoundView, ShowsASingleSampleAtEveryZoomWhereTheRulerHasIt) {
    QMSoundView view;
    view.resize(700, 200);
    view.setSound(soundWithClick());
    for (const double zoom : {0.05, 0.3, 1.0, 1.7, 20.0, 511.0, 512.0, 777.7, 1300.0, 5000.0}) {
        for (const double part : {100.0, 101.3, 388.8}) {
            view.setZoomLevel(zoom, Click - part * zoom);
            const int wanted = int(view.columnAt(Click));
            const std::vector<int> columns = fullColumns(view);
            ASSERT_FALSE(columns.empty()) << zoom;
            // Samples are drawn as dots where there is room, and summaries widen a peak by up to 511 frames.
            const int wider = zoom < 0.1 ? 3 : zoom < 1 || zoom >= 512 ? 1 : 0;
            EXPECT_GE(columns.front(), wanted - wider) << zoom;
            EXPECT_LE(columns.back(), wanted + wider) << zoom;
            EXPECT_EQ(std::count(columns.begin(), columns.end(), wanted), 1) << zoom;
        }
    }
}

TEST(QMSoundView, ShowsMeansInsteadIfTheUserWants) {
    QMSoundView view;
    view.resize(700, 200);
    view.setSound(soundWithClick());
    view.setZoomLevel(4000, 0);
    EXPECT_FALSE(fullColumns(view).empty());
    platform::UserDefaults::standard().setValue("QMAverageDisplay", true);
    EXPECT_TRUE(fullColumns(view).empty());
    platform::UserDefaults::standard().setValue("QMAverageDisplay", {});
    EXPECT_FALSE(fullColumns(view).empty());
}

/// Gives the application the colours of a dark or light desktop for as long as the object lives.
struct Desktop {
    explicit Desktop(bool dark) {
        if (dark)
            QApplication::setPalette({Qt::white, Qt::black, Qt::gray, Qt::black, Qt::darkGray, Qt::white,
                                      Qt::white, Qt::black, Qt::black});
    }
    ~Desktop() { QApplication::setPalette(before); }
    const QPalette before = QApplication::palette();
};

TEST(QMSoundView, PalesTowardsFullScaleWithoutBandsAndStaysLegible) {
    constexpr int Height = 1000, Loud = 50, Silent = 150;
    std::vector<int16_t> samples(20'000);
    for (size_t i = 0; i < 10'000; i++)
        samples[i] = i % 2 ? 32'767 : -32'768;
    const auto sound = QMSound::soundWithData(dataOf(samples));
    for (const bool dark : {false, true}) {
        const Desktop desktop(dark);
        QMSoundView view;
        view.resize(200, Height);
        view.setSound(sound);
        view.setPatient(true);
        view.setZoomLevel(100, 0);
        for (const int64_t selected : {0, 20'000}) {
            sound->setSelection({0, selected});
            const QImage picture = view.grab().toImage();
            EXPECT_LE(differenceOf(picture.pixel(Loud, Height / 2),
                                   QMVelmoraController::colorForKey("QMWaveformColor")),
                      2);
            for (int y = 2; y < Height - 2; y++) {
                const QRgb wave = picture.pixel(Loud, y);
                ASSERT_LE(differenceOf(wave, picture.pixel(Loud, y - 1)), 3) << y;
                if (std::abs(y - Height / 2) > 2) // silence is a line there
                    ASSERT_GE(platform::contrast(wave, picture.pixel(Silent, y)), 2.9)
                        << y << dark << selected;
            }
            EXPECT_GT(differenceOf(picture.pixel(Loud, 2), picture.pixel(Loud, Height / 2)), 10);
        }
    }
}

TEST(QMSoundView, IsGreyWhatIsMutedAndWhatIsSelectedWhereNobodyWorks) {
    std::vector<int16_t> upperHalf(10'000);
    for (size_t i = 0; i < upperHalf.size(); i += 2)
        upperHalf[i] = 32'767;
    const auto sound = QMSound::soundWithData(dataOf(upperHalf));
    sound->setSelection({5000, 10'000});
    for (const bool dark : {false, true}) {
        const Desktop desktop(dark);
        QMSoundView view;
        view.resize(100, 100);
        view.setSound(sound);
        view.setPatient(true);
        view.setZoomLevel(100, 0);
        const auto colourfulness = [&](int y) {
            const QColor shown = view.grab().toImage().pixelColor(75, y);
            return std::abs(shown.red() - shown.blue());
        };
        constexpr int Wave = 25, Selection = 75;
        EXPECT_GT(colourfulness(Wave), 60);
        EXPECT_GT(colourfulness(Selection), 20);
        view.setMuted(true);
        EXPECT_LT(colourfulness(Wave), 15);
        EXPECT_GT(colourfulness(Selection), 20);
        view.setActive(false);
        EXPECT_LT(colourfulness(Selection), 15);
        const QImage picture = view.grab().toImage();
        EXPECT_GE(platform::contrast(picture.pixel(75, Wave), picture.pixel(75, Selection)), 3);
        EXPECT_GE(differenceOf(picture.pixel(75, Selection), picture.pixel(25, Selection)), 60);
    }
}

TEST(QMSoundView, ShowsThePlayHeadOnLoudSound) {
    QMSoundView view;
    view.resize(100, 100);
    view.setSound(QMSound::soundWithData(dataOf(std::vector<int16_t>(10'000, 32'767))));
    view.setPatient(true);
    view.setZoomLevel(100, 0);
    view.setPlayHead(5000);
    view.setShowPlay(true);
    const QImage picture = view.grab().toImage();
    for (const int beside : {49, 51})
        EXPECT_GE(platform::contrast(picture.pixel(50, 20), picture.pixel(beside, 20)), 3) << beside;
}

TEST(QMSoundView, TellsScreenReadersWhatIsSelected) {
    QMSoundView view;
    const auto sound = QMSound::soundWithData(QMSoundData::silence({44100, 2, 1}, 441'000));
    view.setSound(sound);
    const QAccessibleInterface *reader = QAccessible::queryAccessibleInterface(&view);
    EXPECT_EQ(reader->role(), QAccessible::Canvas);
    EXPECT_EQ(reader->text(QAccessible::Name), "Waveform");
    sound->setSelection({44'100, 44'100});
    EXPECT_EQ(reader->text(QAccessible::Description), "Insertion point at 00'01''000");
    sound->setSelection({44'100, 88'200});
    EXPECT_EQ(reader->text(QAccessible::Description), "Selected from 00'01''000 to 00'02''000");
}

TEST(QMSoundView, LooksTheSameHoweverItWasScrolledThere) {
    std::vector<int16_t> samples(400'000);
    for (size_t i = 0; i < samples.size(); i++)
        samples[i] = int16_t(20000 * std::sin(double(i) * 0.01) * std::sin(double(i) * 1e-4));
    const auto sound = QMSound::soundWithData(dataOf(samples, 2));
    sound->setSelection({90'000, 120'000, 2});
    QMSoundView scrolled, fresh;
    scrolled.setSound(sound);
    scrolled.setPatient(true);
    for (QMSoundView *view : {&scrolled, &fresh})
        view->resize(300, 120);
    for (const double zoom : {0.21, 3.3, 600.0}) {
        for (const double points : {0.0, 7.0, -30.4, 290.0, 299.0, 800.0, 750.5}) {
            const double offset = 100'000 + points * zoom;
            scrolled.setZoomLevel(zoom, offset);
            fresh.setSound(nullptr);
            fresh.setSound(sound);
            fresh.setPatient(true);
            fresh.setZoomLevel(zoom, offset);
            EXPECT_EQ(scrolled.grab().toImage(), fresh.grab().toImage()) << zoom << " " << points;
        }
    }
}

TEST(QMSoundView, ReadsSamplesInTheBackground) {
    QMSoundView view;
    view.resize(300, 100);
    const auto sound = soundWithClick();
    view.setSound(sound);
    view.setZoomLevel(10, Click - 1000);
    const auto picture = [&] { return view.grab().toImage(); };
    // Drawing must not wait for the peaks of the sound.
    const QImage first = picture();
    view.setPatient(true);
    sound->setSelection({1, 1});
    sound->setSelection({}); // has the view drawn anew
    const QImage wanted = picture();
    EXPECT_NE(first, wanted);
    view.setPatient(false);
    sound->setSelection({1, 1});
    sound->setSelection({});
    EXPECT_TRUE(comesTrue([&] { return picture() == wanted; }));
}

TEST(QMSoundView, SelectsWithTheMouseAndTheKeys) {
    QMSoundView view;
    view.resize(400, 200);
    const auto sound = QMSound::soundWithData(QMSoundData::silence({44100, 2, 2}, 100'000));
    view.setSound(sound);
    view.setZoomLevel(100, 0);
    activate(view);
    view.setFocus();
    const auto drag = [&](QPoint from, QPoint to, Qt::KeyboardModifiers keys = {}) {
        QTest::mousePress(view.windowHandle(), Qt::LeftButton, keys, from);
        QTest::mouseMove(view.windowHandle(), to);
        QTest::mouseRelease(view.windowHandle(), Qt::LeftButton, keys, to);
    };
    constexpr uint16_t both = QMSoundSelection::AllChannels;

    drag({200, 100}, {100, 100});
    EXPECT_EQ(sound->selection(), QMSoundSelection(10'000, 20'000, both));
    drag({110, 100}, {120, 100}, Qt::ShiftModifier);
    EXPECT_EQ(sound->selection(), QMSoundSelection(12'000, 20'000, both));
    drag({390, 100}, {390, 100}, Qt::ShiftModifier);
    EXPECT_EQ(sound->selection(), QMSoundSelection(12'000, 39'000, both));
    drag({121, 10}, {153, 190}); // from an edge of the selection
    EXPECT_EQ(sound->selection(), QMSoundSelection(15'200, 39'000, both));
    drag({391, 10}, {391, 10});
    EXPECT_EQ(sound->selection(), QMSoundSelection(39'100, 39'100, both)) << "a click is none";

    drag({100, 2}, {150, 190});
    EXPECT_EQ(sound->selection(), QMSoundSelection(10'000, 15'000, 1));
    drag({200, 198}, {250, 190});
    EXPECT_EQ(sound->selection(), QMSoundSelection(20'000, 25'000, 2));
    drag({300, 198}, {300, 198});
    EXPECT_EQ(sound->selection(), QMSoundSelection(30'000, 30'000, both)) << "in all channels";
    drag({100, 100}, {150, 100});
    QTest::keyClick(&view, Qt::Key_Escape);
    EXPECT_EQ(sound->selection(), QMSoundSelection(10'000, 10'000, both));
    drag({50, 100}, {51, 100}); // the mouse moved slightly during the click
    EXPECT_EQ(sound->selection(), QMSoundSelection(5000, 5000, both));

    QTest::keyClick(&view, Qt::Key_Right);
    EXPECT_EQ(sound->selection(), QMSoundSelection(5100, 5100, both));
    QTest::keyClick(&view, Qt::Key_Left, Qt::ShiftModifier);
    QTest::keyClick(&view, Qt::Key_Left, Qt::ShiftModifier);
    EXPECT_EQ(sound->selection(), QMSoundSelection(4900, 5100, both));
    QTest::keyClick(&view, Qt::Key_Right, Qt::ShiftModifier);
    EXPECT_EQ(sound->selection(), QMSoundSelection(5000, 5100, both));

    QTest::mouseDClick(view.windowHandle(), Qt::LeftButton, {}, {200, 100});
    EXPECT_EQ(sound->selection(), QMSoundSelection(0, 100'000, both));
}
