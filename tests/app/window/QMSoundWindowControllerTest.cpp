#include "app/window/QMSoundWindowController.h"

#include "app/display/QMScaleView.h"
#include "app/display/QMScrollView.h"
#include "app/document/QMDocumentPlayback.h"
#include "app/document/QMSoundDocument.h"
#include "app/document/TrackPanel.h"
#include "app/markers/QMMarkerView.h"
#include "app/shell/QMPaletteDelegate.h"
#include "app/window/OverviewPane.h"
#include "app/window/Printing.h"
#include "app/window/QMDocumentSoundView.h"
#include "app/window/QMScrubberView.h"
#include "app/window/QMTrackListView.h"
#include "app/window/QMTrackView.h"
#include "app/window/QMWholeSoundView.h"
#include "app/window/ReadOuts.h"
#include "app/window/SelectionField.h"
#include "app/window/SoundToolBar.h"
#include "framework/controls/QMSoundUnitManager.h"
#include "framework/editor/QMVelmoraController.h"
#include "framework/playback/QMMixerPlayer.h"
#include "platform/desktop/Refresh.h"
#include "platform/system/UserDefaults.h"
#include "tests/app/display/WavePixels.h"
#include "tests/app/window/OpenedWindow.h"
#include "tests/support/Playing.h"
#include "tests/support/Samples.h"

#include <QComboBox>
#include <QContextMenuEvent>
#include <QDoubleSpinBox>
#include <QLabel>
#include <QLineEdit>
#include <QMenuBar>
#include <QNativeGestureEvent>
#include <QPainter>
#include <QPointingDevice>
#include <QPushButton>
#include <QScrollBar>
#include <QSlider>
#include <QToolButton>
#include <QWheelEvent>
#include <gmock/gmock.h>

void loadWindow();

using platform::UserDefaults;
using testing::ElementsAre;

namespace {

constexpr int64_t length = 441'000; // ten seconds

struct SoundWindow : testing::Test {
    explicit SoundWindow(std::vector<float> samples = std::vector<float>(size_t(length))) {
        [[maybe_unused]] static const bool loaded = (loadWindow(), true);
        document = QMSoundDocument::documentFromSound(QMSound::soundWithData(dataOf(samples)), "Test");
        window = openedWindow(*document);
    }
    ~SoundWindow() override {
        document->close();
        for (const char *key : {"QMHideWholeSound", "QMSoundDocumentFrame", "QMSoundDocumentMaximized",
                                "QMSoundDocumentToolbar", "QMZoomLevel3", "QMShowMarkers"})
            UserDefaults::standard().setValue(key, {});
        QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    }

    QMDocumentSoundView *waveform(size_t track = 0) const { return window->trackViews()[track]->soundView(); }
    template <class Widget> Widget *find() const { return window->findChild<Widget *>(); }
    void press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) const {
        QTest::keyClick(window->windowHandle(), key, modifiers);
        QCoreApplication::processEvents();
    }
    QMSoundSelection selection() const { return document->currentTrack()->sound()->selection(); }

    FakeDevices devices;
    std::shared_ptr<QMSoundDocument> document;
    QMSoundWindowController *window;
};

struct SoundWindowWithClick : SoundWindow {
    static constexpr int64_t place = 123'457;
    static std::vector<float> click() {
        std::vector<float> samples(size_t{length});
        samples[place] = 0.5f;
        return samples;
    }
    SoundWindowWithClick() : SoundWindow(click()) {}

    /// Returns the column of the window in which the waveform reaches the level of the click.
    int columnOfPeak() const {
        const QImage picture = waveform()->grab().toImage();
        const QColor wave = QMVelmoraController::colorForKey("QMWaveformColor");
        const auto difference = [&](int x) {
            const QColor pixel = picture.pixelColor(x, picture.height() / 4 + 1);
            return std::abs(pixel.red() - wave.red()) + std::abs(pixel.green() - wave.green());
        };
        int best = 0;
        for (int x = 1; x < picture.width(); ++x)
            best = difference(x) < difference(best) ? x : best;
        return waveform()->mapTo(window, QPoint(best, 0)).x();
    }
};

TEST_F(SoundWindowWithClick, ShowsAPlaceInOneColumnEverywhere) {
    UserDefaults::standard().setValue("QMShowMarkers", false);
    document->markers()->addMarker({"Click", place, 1});
    auto *ruler = find<QMScaleView>();
    auto *strip = find<QMMarkerView>();
    const double fit = window->zoomLevel();
    for (const double zoom : {fit, 7.3, 0.05}) {
        window->scrollToZoom(double(place) - 300 * zoom, zoom);
        const double column = ruler->mapTo(window, QPoint()).x() + ruler->columnAt(double(place));
        EXPECT_EQ(strip->mapTo(window, strip->boundsForLocation(place).topLeft()).x(), column);
        EXPECT_TRUE(comesTrue([&] { return std::abs(columnOfPeak() - column) <= (zoom < 1 ? 1 : 0); }))
            << "zoom " << zoom << ": " << columnOfPeak() << " for " << column;
    }
    window->perform("jumpToDocument:");
    const double column = ruler->mapTo(window, QPoint()).x() + ruler->columnAt(double(place));
    auto *overview = find<QMWholeSoundView>();
    EXPECT_EQ(overview->mapTo(window, QPoint()).x() + overview->columnAt(double(place)), column);
}

TEST_F(SoundWindow, SpacePlaysWhateverHasTheFocusButText) {
    std::vector<QWidget *> others = {waveform(), find<QSlider>(), window};
    for (QWidget *button : waveform()->parentWidget()->findChildren<QToolButton *>())
        others.push_back(button);
    for (QWidget *focused : others) {
        focused->setFocus();
        press(Qt::Key_Space);
        EXPECT_TRUE(document->playback().isPlaying()) << focused->metaObject()->className();
        press(Qt::Key_Space);
        EXPECT_FALSE(document->playback().isPlaying()) << focused->metaObject()->className();
    }
    QLineEdit *name = window->trackViews()[0]->textView();
    name->setFocus();
    press(Qt::Key_A);
    press(Qt::Key_Space);
    press(Qt::Key_B);
    EXPECT_EQ(name->text(), "a b");
    EXPECT_FALSE(document->playback().isPlaying());
    press(Qt::Key_Escape);
    EXPECT_TRUE(waveform()->hasFocus());
}

TEST_F(SoundWindow, KeysLeadIntoEachOfItsAreasAndBack) {
    makeTrackPanel = [](const auto &, auto &) { return new QPushButton("Add"); };
    const auto restored = qScopeGuard([] { makeTrackPanel = nullptr; });
    const QMTrackView *track = window->trackViews()[0];
    track->findChildren<QToolButton *>()[1]->click();
    waveform()->setFocus();
    const auto area = [&]() -> std::string {
        const QWidget *focus = QApplication::focusWidget();
        return focus == waveform()                         ? "sound"
               : focus == track->textView()                ? "names"
               : find<ReadOuts>()->isAncestorOf(focus)     ? "lower edge"
               : find<SoundToolBar>()->isAncestorOf(focus) ? "toolbar"
               : track->panel()->isAncestorOf(focus)       ? "effects"
               : track->isAncestorOf(focus)                ? "controls"
                                                           : "nowhere";
    };
    const std::vector<std::string> round = {"effects", "lower edge", "toolbar", "names", "controls", "sound"};
    for (const std::string &next : round) {
        press(Qt::Key_F6);
        EXPECT_EQ(area(), next);
    }
    for (const char *before : {"controls", "names", "toolbar", "lower edge"}) {
        press(Qt::Key_F6, Qt::ShiftModifier);
        EXPECT_EQ(area(), before);
    }
    const QWidget *first = QApplication::focusWidget();
    int controls = 0;
    do {
        press(Qt::Key_Tab);
        ASSERT_EQ(area(), "lower edge");
        ASSERT_LT(++controls, 20);
    } while (QApplication::focusWidget() != first);
    EXPECT_EQ(controls, 9);
    press(Qt::Key_Escape);
    EXPECT_EQ(area(), "sound");
    EXPECT_FALSE(document->playback().isPlaying());
}

TEST_F(SoundWindow, KeysLeadThroughOpenPalettesToo) {
    struct Palette : QMPaletteDelegate {
        explicit Palette(const QString &name) : QMPaletteDelegate(name) {
            setWindowTitle(name);
            show();
        }
        QPushButton button{"Repair", this};
    };
    const Palette second("QMSecondPalette"), first("QMFirstPalette");
    const auto press = [](Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        QTest::keyClick(QApplication::activeWindow()->windowHandle(), key, modifiers);
        QCoreApplication::processEvents();
    };
    waveform()->setFocus();
    press(Qt::Key_F6);
    EXPECT_TRUE(first.button.hasFocus());
    press(Qt::Key_F6);
    EXPECT_TRUE(second.button.hasFocus());
    press(Qt::Key_F6);
    EXPECT_TRUE(find<ReadOuts>()->isAncestorOf(QApplication::focusWidget()));
    press(Qt::Key_F6, Qt::ShiftModifier);
    EXPECT_TRUE(second.button.hasFocus());
    press(Qt::Key_F6, Qt::ShiftModifier);
    press(Qt::Key_F6, Qt::ShiftModifier);
    EXPECT_TRUE(waveform()->hasFocus());
    press(Qt::Key_F6);
    press(Qt::Key_Escape);
    EXPECT_TRUE(window->isActiveWindow());
}

TEST_F(SoundWindow, ReturnPressesTheButtonWithTheFocus) {
    auto *overview = find<OverviewPane>();
    ASSERT_TRUE(overview->isShown());
    for (QToolButton *button : find<SoundToolBar>()->findChildren<QToolButton *>())
        if (button->text() == "Whole Sound")
            button->setFocus();
    press(Qt::Key_Return);
    EXPECT_FALSE(overview->isShown());
}

TEST_F(SoundWindow, TabLeadsFromNameToNameInTheOrderOfTheTracks) {
    for (const int place : {0, 1})
        document->addTrack(trackOf(dataOf(std::vector<float>(100))), place);
    const auto &tracks = window->trackViews();
    ASSERT_EQ(tracks.size(), 3U);
    tracks[0]->textView()->setFocus();
    for (const size_t next : {1, 2, 0}) {
        press(Qt::Key_Tab);
        EXPECT_TRUE(tracks[next]->textView()->hasFocus()) << next;
    }
    press(Qt::Key_Backtab, Qt::ShiftModifier);
    EXPECT_TRUE(tracks[2]->textView()->hasFocus());
}

TEST_F(SoundWindow, PlainKeysWorkFromTheWaveform) {
    window->setZoomLevel(20);
    press(Qt::Key_3, Qt::AltModifier);
    press(Qt::Key_Plus);
    EXPECT_DOUBLE_EQ(window->zoomLevel(), 20 / 1.7);
    press(Qt::Key_3);
    EXPECT_DOUBLE_EQ(window->zoomLevel(), 20);
    press(Qt::Key_End);
    EXPECT_NEAR(window->rightPos(), length + 15 * 20, 1);
    press(Qt::Key_PageUp);
    EXPECT_NEAR(window->rightPos(), length + 15 * 20 - 0.8 * window->display(), 1);

    press(Qt::Key_Equal, Qt::AltModifier);
    EXPECT_EQ(window->magnifyText(), "1.6");
    for (int i = 0; i < 10; ++i)
        press(Qt::Key_Equal, Qt::AltModifier);
    EXPECT_EQ(window->magnifyText(), "64.0");

    document->playback().controller().setPlayerPos(1000);
    press(Qt::Key_Tab);
    EXPECT_TRUE(document->playback().isPlaying());
    EXPECT_EQ(document->playback().position(), 0);
    press(Qt::Key_Up);
    EXPECT_FLOAT_EQ(document->playback().controller().playerSpeed(), 0.25f);
}

TEST_F(SoundWindow, TurnsThePageUnlessTheUserLooksElsewhere) {
    window->scrollToZoom(0, 10);
    const double page = window->viewWidth();
    press(Qt::Key_Space);
    const auto playTo = [&](double position) {
        const double seconds = (position - double(document->playback().position())) / 44100;
        run(devices, *document->playback().player(), seconds);
        return comesTrue([&] { return double(document->playback().position()) > position - 4410; });
    };
    ASSERT_TRUE(playTo(page * 1.2));
    const double next = window->leftPos();
    EXPECT_GT(next, page * 0.8);
    EXPECT_LT(next, page * 1.2);

    window->scrollTo(0);
    ASSERT_TRUE(playTo(page * 3));
    EXPECT_DOUBLE_EQ(window->leftPos(), 0);
}

TEST_F(SoundWindow, GrowsAndShrinksWithTheOverviewAndKeepsItsOwnSize) {
    auto *overview = find<OverviewPane>();
    const int tracks = waveform()->height(), high = overview->height();
    EXPECT_EQ(UserDefaults::standard().string("QMSoundDocumentFrame"), "") << "the user hasn't resized it";
    for (const int width : {755, 758, 760}) { // as if the user dragged an edge
        window->windowHandle()->resize(width, 560);
        QCoreApplication::processEvents();
    }
    EXPECT_EQ(UserDefaults::standard().string("QMSoundDocumentFrame"), QString("{760, %1}").arg(560 - high));
    platform::CommandItem item = {.command = "toggleWholeView:"};
    platform::commandState(item, window);
    EXPECT_EQ(item.title, "Hide Whole Sound");
    window->perform("toggleWholeView:");
    EXPECT_TRUE(comesTrue([&] { return window->height() == 560 - high && waveform()->height() == tracks; }));
    EXPECT_EQ(UserDefaults::standard().string("QMSoundDocumentFrame"), QString("{760, %1}").arg(560 - high));

    const auto other = QMSoundDocument::documentFromSound(document->tracks()[0]->sound());
    EXPECT_EQ(other->window()->size(), QSize(760, 560 - high)) << "without the overview, too";
    other->close();
}

TEST_F(SoundWindow, OpensAsLargeAsTheLastAndPalettesSideBySide) {
    struct Palette : QMPaletteDelegate {
        explicit Palette(const QString &name) : QMPaletteDelegate(name) { resize(180, 200); }
    };
    Palette first("QMFirstPalette"), second("QMSecondPalette");
    first.show();
    second.show();
    EXPECT_EQ(first.frameGeometry().right(), first.screen()->availableGeometry().right());
    EXPECT_EQ(second.frameGeometry().right(), first.frameGeometry().left() - 1);

    const auto open = [&] { return QMSoundDocument::documentFromSound(document->tracks()[0]->sound()); };
    for (const Qt::WindowState state : {Qt::WindowMaximized, Qt::WindowNoState}) {
        window->setWindowState(state);
        QCoreApplication::processEvents();
        const auto next = open();
        EXPECT_EQ(next->window()->isMaximized(), state == Qt::WindowMaximized);
        next->close();
    }
}

TEST_F(SoundWindow, ShowsTheEndOfTheSoundBesideTheEffects) {
    makeTrackPanel = [](const auto &, auto &) { return new QWidget; };
    const auto restored = qScopeGuard([] { makeTrackPanel = nullptr; });
    auto *effects = window->trackViews()[0]->findChildren<QToolButton *>()[1];
    effects->click();
    const auto covered = double(window->trackViews()[0]->covered());
    EXPECT_GT(covered, 100);
    EXPECT_NEAR(window->display(), double(length), 1) << "what showed everything still does";
    EXPECT_NEAR(waveform()->posToScreen(double(length)), waveform()->width() - covered - 15, 1);
    window->scrollToZoom(0, 10);
    press(Qt::Key_End);
    EXPECT_NEAR(waveform()->posToScreen(double(length)), waveform()->width() - covered - 15, 1);
    effects->click();
    EXPECT_NEAR(waveform()->posToScreen(double(length)), waveform()->width() - 15, 1);
}

TEST_F(SoundWindow, SwipesToTheStartAndTheEnd) {
    window->scrollToZoom(200'000, 10);
    const auto swipe = [&](const QPointF &way, bool pinches = false) {
        const auto send = [&](Qt::NativeGestureType type, const QPointF &delta, double value = 0) {
            QNativeGestureEvent event(type, QPointingDevice::primaryPointingDevice(), 3, {100, 300},
                                      {100, 300}, {}, value, delta);
            QCoreApplication::sendEvent(window, &event);
        };
        send(Qt::BeginNativeGesture, {});
        for (int i = 0; i < 10; i++)
            send(Qt::PanNativeGesture, way / 10);
        if (pinches)
            send(Qt::ZoomNativeGesture, {}, 1e-9);
        send(Qt::EndNativeGesture, {});
        return window->leftPos();
    };
    EXPECT_DOUBLE_EQ(swipe({20, 10}), 200'000);
    EXPECT_DOUBLE_EQ(swipe({50, 200}), 200'000);
    EXPECT_NEAR(swipe({200, 50}, true), 200'000, 1);
    EXPECT_DOUBLE_EQ(swipe({200, 50}), 0);
    EXPECT_GT(swipe({-200, 50}), 400'000);
}

TEST_F(SoundWindow, WhatIsSelectedCanBeTyped) {
    const auto fields = window->findChildren<SelectionField *>();
    ASSERT_EQ(fields.size(), 3);
    type(fields[SelectionField::End], "00'03''000", Qt::Key_Return);
    EXPECT_EQ(selection(), QMSoundSelection(0, 132'300));
    EXPECT_TRUE(waveform()->hasFocus());
    type(fields[SelectionField::Start], "00'01''000", Qt::Key_Return);
    EXPECT_EQ(selection(), QMSoundSelection(44'100, 132'300));
    EXPECT_EQ(fields[SelectionField::Length]->text(), "00'02''000");
    type(fields[SelectionField::Length], "soon", Qt::Key_Return);
    EXPECT_TRUE(fields[SelectionField::Length]->hasFocus()) << "for another try";
    EXPECT_EQ(fields[SelectionField::Length]->accessibleDescription(), QMSoundUnitManager::typingHelp());
    type(fields[SelectionField::Length], "5", Qt::Key_Escape);
    EXPECT_EQ(fields[SelectionField::Length]->text(), "00'02''000");
    EXPECT_EQ(selection(), QMSoundSelection(44'100, 132'300));

    document->currentTrack()->splitClip({44'100, 44'100}); // the clip before the selection
    type(fields[SelectionField::Start], "00'00''100", Qt::Key_Return);
    type(fields[SelectionField::End], "00'00''500", Qt::Key_Return);
    EXPECT_EQ(selection(), QMSoundSelection(4410, 22'050));
}

TEST_F(SoundWindow, NothingReplacesWhatIsBeingTyped) {
    SelectionField *end = window->findChildren<SelectionField *>()[SelectionField::End];
    end->setFocus();
    end->selectAll();
    document->currentTrack()->sound()->setSelection({0, 44'100}); // as an edit does when it ends
    QTest::qWait(1);
    QTest::keyClicks(end, "3");
    document->currentTrack()->sound()->setSelection({0, 88'200});
    QTest::qWait(1);
    QTest::keyClicks(end, "'00");
    EXPECT_EQ(end->text(), "3'00");

    auto *tempo = window->findChild<ReadOuts *>()->findChild<QDoubleSpinBox *>();
    tempo->setFocus();
    tempo->selectAll();
    QTest::keyClicks(tempo, "13");
    Q_EMIT document->changed();
    QTest::keyClicks(tempo, "5");
    EXPECT_EQ(tempo->text(), "135 BPM");
}

TEST_F(SoundWindow, TellsTheLengthInTheUnitsThatAreChosenNow) {
    const auto tells = [this](const QString &duration) {
        return std::ranges::any_of(window->findChildren<QLabel *>(), [&](const QLabel *label) {
            return label->text().startsWith("Duration " + duration + ' ');
        });
    };
    UserDefaults::standard().setValue("QMDisplayFormat", "|1:1| s");
    EXPECT_TRUE(comesTrue([&] { return tells("10 s"); }));
    UserDefaults::standard().setValue("QMDisplayFormat", {});
    EXPECT_TRUE(comesTrue([&] { return tells("00'10''000"); }));
}

TEST_F(SoundWindow, ZoomsAroundWhatTheUserWorksOn) {
    document->currentTrack()->sound()->setSelection({100'000, 120'000});
    auto *ruler = find<QMScaleView>();
    const double column = ruler->posToScreen(110'000);
    window->perform("zoomIn:");
    EXPECT_NEAR(ruler->posToScreen(110'000), column, 1);
    window->perform("jumpToSelection:");
    EXPECT_NEAR(ruler->posToScreen(100'000), 15, 1);
    EXPECT_NEAR(ruler->posToScreen(120'000), ruler->width() - 15, 1);
    window->scrollTo(300'000);
    window->perform("moveToSelection:");
    EXPECT_TRUE(window->isSeen(110'000));
}

TEST_F(SoundWindow, TheWheelScrollsTracksWhereTheyDontFitAndElseTheTime) {
    const auto turn = [&](Qt::KeyboardModifiers modifiers, QWidget *below) {
        const QPointF place(30, 10);
        QWheelEvent event(place, below->mapToGlobal(place), {}, {0, -120}, Qt::NoButton, modifiers,
                          Qt::NoScrollPhase, false);
        // Qt passes only spontaneous events on to the parents of a widget.
        QSpontaneKeyEvent::setSpontaneous(&event);
        qApp->notify(below, &event);
    };
    const double fit = window->zoomLevel();
    turn(Qt::ControlModifier, waveform());
    EXPECT_GT(window->zoomLevel(), fit);
    window->scrollToZoom(1000, 10);
    turn({}, waveform());
    EXPECT_GT(window->leftPos(), 1000);

    while (window->trackViews().size() < 8)
        document->addTrack(document->tracks()[0]->duplicateTrack());
    const QScrollBar *bar = find<QMScrollView>()->verticalScrollBar();
    ASSERT_TRUE(comesTrue([&] { return bar->maximum() > 0; }));
    const double left = window->leftPos();
    find<QMScrollView>()->verticalScrollBar()->setValue(0);
    const auto current = document->currentTrack();
    turn({}, window->trackViews()[1]->findChild<QComboBox *>());
    EXPECT_GT(bar->value(), 0) << "the wheel doesn't change what gets below the pointer";
    EXPECT_EQ(document->currentTrack(), current);
    for (int i = 0; i < 20; ++i)
        turn({}, waveform());
    EXPECT_EQ(bar->value(), bar->maximum());
    EXPECT_EQ(window->leftPos(), left);
}

TEST_F(SoundWindow, FitsTheFirstSoundAndFollowsTheTracks) {
    const auto empty = QMSoundDocument::newDocument();
    auto *other = dynamic_cast<QMSoundWindowController *>(empty->window());
    QTest::qWait(1);
    EXPECT_NEAR(other->display(), 60 * 44'100, 1) << "there is room for a minute";
    empty->tracks()[0]->sound()->replace({0, 0}, dataOf(std::vector<float>(88'200), 2));
    EXPECT_TRUE(comesTrue([&] { return std::abs(other->display() - 44'100) < 1; }));
    EXPECT_TRUE(other->isWindowModified());
    empty->close();

    activate(*window);
    const auto first = document->tracks()[0], second = trackOf(dataOf(std::vector<float>(1000)));
    document->addTrack(second, 0);
    EXPECT_EQ(window->trackViews()[0]->track(), second);
    EXPECT_TRUE(waveform(0)->hasFocus());
    document->moveTrack(second, 1);
    EXPECT_EQ(window->trackViews()[0]->track(), first);
    press(Qt::Key_N);
    EXPECT_TRUE(waveform(0)->hasFocus());
    document->removeTrack(second);
    EXPECT_EQ(window->trackViews().size(), 1u);
}

TEST_F(SoundWindow, ShowsTheTrackThatBecomesCurrent) {
    for (int i = 0; i < 7; ++i)
        document->addTrack(trackOf(dataOf(std::vector<float>(1000))), i + 1);
    const auto isSeen = [&](size_t track) { return !waveform(track)->visibleRegion().isEmpty(); };
    EXPECT_TRUE(comesTrue([&] { return isSeen(7) && !isSeen(0); }));
    press(Qt::Key_N);
    EXPECT_TRUE(comesTrue([&] { return isSeen(0) && !isSeen(7); }));
}

TEST_F(SoundWindow, KeepsTheMomentInSightWhenTheRateChanges) {
    window->scrollTo(100'000, 200'000);
    document->setTracks({trackOf(dataOf(std::vector<float>(length * 2), 1, 88'200))}, {}, 32);
    EXPECT_TRUE(comesTrue([&] { return std::abs(window->leftPos() - 200'000) < 1; }));
    EXPECT_NEAR(window->rightPos(), 400'000, 1);
}

TEST_F(SoundWindow, ShowsWhatWasPasted) {
    document->currentTrack()->sound()->setSelection({0, 300'000});
    press(Qt::Key_C, Qt::ControlModifier);
    document->currentTrack()->sound()->setSelection({length, length});
    window->scrollTo(0, 10'000);
    press(Qt::Key_V, Qt::ControlModifier);
    EXPECT_TRUE(comesTrue([&] { return std::abs(window->display() - 300'000) < 1; }));
    EXPECT_NEAR(window->leftPos() + 15 * window->zoomLevel(), length, 1);
}

TEST_F(SoundWindow, HasTheToolbarThatTheUserArranged) {
    const auto titles = [](const QMSoundWindowController *window) {
        QStringList titles;
        for (const QAction *action : window->findChild<SoundToolBar *>()->actions())
            if (!action->text().isEmpty())
                titles += action->text();
        return titles;
    };
    EXPECT_THAT(titles(window), ElementsAre("Statistics", "Whole Sound", "Add Track", "Delete Track",
                                            "Split Track", "Split Clip", "Fast Rewind", "Play / Stop",
                                            "Fast Forward", "Record", "Information"));
    UserDefaults::standard().setValue("QMSoundDocumentToolbar",
                                      QStringList{"QMZoomIn", "from another time", "QMToolbarSelectionEnd"});
    EXPECT_THAT(titles(window), ElementsAre("Zoom In"));
    EXPECT_TRUE(window->findChild<SoundToolBar *>()->findChild<SelectionField *>());
}

TEST_F(SoundWindow, HasMenusForWhatIsUnderThePointer) {
    document->markers()->addMarker({"Verse", 100'000, 1});
    auto *strip = find<QMMarkerView>();
    const QPoint flag = strip->boundsForLocation(100'000).center();
    const struct {
        QWidget *view;
        QPoint place;
        const char *entry, *none;
    } cases[] = {{waveform(), {300, 50}, "Split Clip", "Duplicate Track"},
                 {window->trackViews()[0], {300, 10}, "Duplicate Track", "Cut"},
                 {find<QMScaleView>(), {300, 5}, "Go To...", "Cut"},
                 {strip, {flag.x() + 300, 5}, "Clear All Markers", "Edit Marker..."},
                 {strip, flag, "Edit Marker...", "Cut"},
                 {find<QMWholeSoundView>(), {300, 20}, "Hide Whole Sound", "Cut"}};
    for (const auto &[view, place, entry, none] : cases) {
        QTest::mouseClick(window->windowHandle(), Qt::RightButton, {}, view->mapTo(window, place));
        const auto *menu = qobject_cast<QMenu *>(QApplication::activePopupWidget());
        ASSERT_TRUE(menu) << entry;
        QStringList titles;
        for (const QAction *action : menu->actions())
            titles << action->text().section('\t', 0, 0).remove('&');
        EXPECT_TRUE(titles.contains(entry) && !titles.contains(none)) << titles.join(", ").toStdString();
        QTest::keyClick(window->windowHandle(), Qt::Key_Escape);
    }

    const auto clickAt = [&](int64_t frame) {
        const QPoint place(int(waveform()->posToScreen(double(frame))), 50);
        QTest::mouseClick(window->windowHandle(), Qt::RightButton, {}, waveform()->mapTo(window, place));
    };
    document->currentTrack()->sound()->setSelection({200'000, 300'000});
    clickAt(250'000);
    choose("Zoom to Selection");
    EXPECT_EQ(selection(), QMSoundSelection(200'000, 300'000)) << "what was clicked";
    window->fitToView();
    clickAt(310'000);
    EXPECT_NEAR(double(selection().start()), 310'000, window->zoomLevel());
    EXPECT_TRUE(selection().isEmpty());
    QTest::keyClick(window->windowHandle(), Qt::Key_Escape);

    waveform()->setFocus();
    QContextMenuEvent key(QContextMenuEvent::Keyboard, {}, waveform()->mapToGlobal(QPoint()));
    QCoreApplication::sendEvent(waveform(), &key);
    ASSERT_TRUE(QApplication::activePopupWidget());
    QTest::keyClick(window->windowHandle(), Qt::Key_Escape);
}

TEST_F(SoundWindow, WorksOnTheTrackWhoseControlsAreUsed) {
    document->addTrack(trackOf(dataOf(std::vector<float>(1000))));
    document->addTrack(trackOf(dataOf(std::vector<float>(1000))));
    QCoreApplication::processEvents();
    const auto &tracks = document->tracks();
    for (const size_t track : {0, 1, 2}) {
        for (QWidget *control : waveform(track)->parentWidget()->findChildren<QWidget *>()) {
            if (!qobject_cast<QSlider *>(control) && !qobject_cast<QLineEdit *>(control) &&
                !(qobject_cast<QToolButton *>(control) && control->accessibleName() == "Mute"))
                continue;
            document->setCurrentTrack(tracks[(track + 1) % 3]);
            click(control);
            EXPECT_EQ(document->currentTrack(), tracks[track]) << control->accessibleName().toStdString();
            document->setCurrentTrack(tracks[(track + 1) % 3]);
            waveform((track + 1) % 3)->setFocus();
            control->setFocus(Qt::TabFocusReason);
            EXPECT_EQ(document->currentTrack(), tracks[track]) << control->accessibleName().toStdString();
            EXPECT_TRUE(control->hasFocus()) << control->accessibleName().toStdString();
        }
    }
}

TEST_F(SoundWindow, HasAStripOfLargeButtons) {
    const auto buttons = [&] {
        QMap<int, QPushButton *> found; // ordered from left to right
        for (auto *button : window->findChildren<QPushButton *>())
            if (button->isVisible())
                found[button->x()] = button;
        return found.values();
    };
    EXPECT_TRUE(buttons().isEmpty());
    window->resize(1000, 560);
    UserDefaults::standard().setValue("QMShowStrip", true);
    QCoreApplication::processEvents();
    QStringList titles;
    for (const QPushButton *button : buttons())
        titles << button->text();
    EXPECT_THAT(titles, ElementsAre("Play", "Record", "Information", "Zoom", "Full Screen"));
    Q_EMIT platform::Refresh::shared().due();
    EXPECT_TRUE(buttons()[0]->isEnabled() && !buttons()[1]->isEnabled());

    click(buttons()[0]);
    EXPECT_TRUE(document->playback().isPlaying());
    Q_EMIT platform::Refresh::shared().due();
    EXPECT_EQ(buttons()[0]->text(), "Stop");
    click(buttons()[0]);
    click(buttons()[3]);
    auto *zoom = QApplication::activePopupWidget()->findChild<QSlider *>();
    zoom->setValue(zoom->minimum());
    EXPECT_DOUBLE_EQ(window->zoomLevel(), 1);
    QApplication::activePopupWidget()->close();

    auto *scrubber = find<QMScrubberView>();
    click(scrubber);
    EXPECT_NEAR(double(document->playback().position()), double(length) / 2, double(length) / 300);
    UserDefaults::standard().setValue("QMShowStrip", {});
}

TEST_F(SoundWindow, PrintsWhatTheScreenIsTooCoarseFor) {
    constexpr double Zoom = 400, Scale = 8;
    document->tracks()[0]->sound()->replace({40'000, 40'001}, dataOf(std::vector{0.9F}));
    document->tracks()[0]->sound()->replace({40'200, 40'201},
                                            dataOf(std::vector{0.9F})); // half a point after the first
    window->scrollToZoom(0, Zoom);
    auto *tracks = dynamic_cast<QMTrackListView *>(find<QMScrollView>()->widget());
    QImage page(tracks->size() * Scale, QImage::Format_RGB32);
    page.fill(Qt::white);
    QPainter painter(&page);
    paintOnPage(*tracks, painter, page.size());

    const QRectF place(waveform()->mapTo(tracks, QPoint()), waveform()->size());
    const int row = int((place.top() + place.height() / 4) * Scale);
    const int first = int((place.left() + 90) * Scale), end = int((place.left() + 110) * Scale);
    int lines = 0;
    for (int x = first; x < end; ++x)
        lines += isWave(page.pixel(x, row)) && !isWave(page.pixel(x - 1, row));
    EXPECT_EQ(lines, 2);
}

TEST_F(SoundWindow, PrintsTheSameOnADarkDesktop) {
    auto *tracks = dynamic_cast<QMTrackListView *>(find<QMScrollView>()->widget());
    const auto printed = [&] {
        QImage page(tracks->size(), QImage::Format_RGB32);
        page.fill(Qt::white);
        QPainter painter(&page);
        paintOnPage(*tracks, painter, page.size());
        return page;
    };
    const QImage onLight = printed();
    const QPalette light = QApplication::palette();
    QApplication::setPalette(QPalette(Qt::white, Qt::black, Qt::gray, Qt::black, Qt::darkGray, Qt::white,
                                      Qt::white, Qt::black, Qt::black));
    // Windows notice the new colours a little later.
    QTest::qWait(1);
    const QImage onDark = printed();
    EXPECT_EQ(tracks->palette().color(QPalette::Window), Qt::black) << "the window stays dark";
    QApplication::setPalette(light);
    EXPECT_EQ(onDark, onLight);
}

} // namespace
