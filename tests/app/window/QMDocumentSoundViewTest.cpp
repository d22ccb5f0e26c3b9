#include "app/window/QMDocumentSoundView.h"
#include "app/document/QMDocumentPlayback.h"
#include "app/document/QMSoundDocument.h"
#include "app/document/TrackPanel.h"
#include "app/window/DraggedTrack.h"
#include "app/window/QMTrackListView.h"
#include "app/window/QMTrackView.h"
#include "framework/model/QMSound.h"
#include "framework/model/QMTrack.h"
#include "framework/services/QMAccessController.h"
#include "framework/services/QMUndoManager.h"
#include "framework/services/QMUndoableMutableDictionary.h"
#include "platform/system/UserDefaults.h"
#include "tests/app/display/ScrollingWindow.h"
#include "tests/app/display/WavePixels.h"
#include "tests/support/Hands.h"
#include "tests/support/Samples.h"

#include <QDropEvent>
#include <QLineEdit>
#include <QMimeData>
#include <QToolButton>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

constexpr int64_t Zoom = 100; // frames per point
constexpr int Width = 1000;

/// Tests with a window that has two tracks. The first has clips at 0 to 20, 30 to 40, 40 to 60 and 80 to 90
/// thousand frames.
class TrackViews : public testing::Test {
protected:
    TrackViews() {
        for (const int64_t length : {90'000, 50'000})
            tracks.push_back(trackOf(QMSoundData::silence({44100, 2, 2}, length)));
        const auto gap = [](int position, int length) {
            return QVariantMap{{"pos", position}, {"length", length}};
        };
        tracks[0]->metadata()->setValue(
            "QMGapsList", QVariantList{gap(20'000, 10'000), gap(40'000, 0), gap(60'000, 20'000)});
        document = QMSoundDocument::documentFromTracks(tracks);
        document->setCurrentTrack(tracks[0]);
        document->undoManager()->clear();
        list = std::make_unique<QMTrackListView>(*document);
        for (const auto &track : document->tracks()) {
            QMTrackView *view = list->addTrack(track, document->indexOf(track));
            view->soundView()->setViewController(&window);
            view->soundView()->setZoomLevel(Zoom, 0);
        }
        list->resize(Width, 600);
        activate(*list);
        UserDefaults::standard().setValue("QMShowVolumes", false);
    }
    ~TrackViews() override {
        // Without a release, later moves would count as drags after send().
        QTest::mouseRelease(list->windowHandle(), Qt::LeftButton);
        list.reset();
        document->close();
        for (const char *key : {"QMShowVolumes", "QMShowEnvelope"})
            UserDefaults::standard().setValue(key, {});
    }

    using UserDefaults = platform::UserDefaults;

    QMDocumentSoundView &view(int index = 0) const {
        return *list->viewForTrack(tracks[size_t(index)])->soundView();
    }
    /// Returns a point of the window: thousands of frames from the start of a track's view, and a part of its
    /// height.
    QPoint at(double thousands, double part = 0.4, int track = 0) const {
        return view(track).mapTo(list.get(),
                                 QPoint(int(thousands * 1000 / Zoom), int(part * view(track).height())));
    }
    void press(QPoint place, Qt::KeyboardModifiers keys = {}) const {
        QTest::mousePress(list->windowHandle(), Qt::LeftButton, keys, place);
    }
    void release(QPoint place, Qt::KeyboardModifiers keys = {}) const {
        QTest::mouseMove(list->windowHandle(), place);
        QTest::mouseRelease(list->windowHandle(), Qt::LeftButton, keys, place);
    }
    void drag(QPoint from, QPoint to, Qt::KeyboardModifiers keys = {}) const {
        press(from, keys);
        release(to, keys);
    }

    /// Sends an event in the way in which the desktop does.
    void send(QEvent::Type type, QPoint place, Qt::KeyboardModifiers keys = {},
              int time = QTest::lastMouseTimestamp) const {
        const bool isDown = type != QEvent::MouseButtonRelease;
        qt_handleMouseEvent(list->windowHandle(), place, list->mapToGlobal(place),
                            isDown ? Qt::LeftButton : Qt::NoButton,
                            type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton, type, keys, time);
        QCoreApplication::processEvents();
    }
    /// Clicks so soon after other clicks that it counts as one more of them.
    void clickAtOnce(QPoint place) const {
        const int time = QTest::lastMouseTimestamp - 400;
        send(QEvent::MouseButtonPress, place, {}, time);
        send(QEvent::MouseButtonRelease, place, {}, time);
    }

    /// Returns the starts and ends of a track's clips on the timeline, in thousands of frames.
    std::vector<int> clips(int index = 0) const {
        std::vector<int> places;
        const QMTrackContent content = tracks[size_t(index)]->content();
        for (const QMClip &clip : content.clips())
            for (const int64_t place : {clip.start, clip.end})
                places.push_back(int((place + content.offset) / 1000));
        return places;
    }

    std::vector<std::shared_ptr<QMTrack>> tracks;
    std::shared_ptr<QMSoundDocument> document;
    ScrollingWindow window;
    std::unique_ptr<QMTrackListView> list;
};

} // namespace

TEST_F(TrackViews, MoveClipsAndGapsWithTheMouseAndTakeItBack) {
    const std::vector<int> before = clips();
    const struct {
        const char *what;
        double from, to; // in thousands of frames
        Qt::KeyboardModifiers keys;
        std::vector<int> wanted;
        const char *undoName;
    } cases[] = {
        {"a clip", 35, 33, Qt::ControlModifier, {0, 20, 28, 38, 40, 60, 80, 90}, "Move Clip"},
        {"as far as its neighbour",
         50,
         75,
         Qt::ControlModifier,
         {0, 20, 30, 40, 60, 80, 80, 90},
         "Move Clip"},
        {"past its neighbour", 50, 90, Qt::ControlModifier, {0, 20, 30, 40, 80, 90, 90, 110}, "Move Clip"},
        {"into a gap that it fills",
         85,
         26,
         Qt::ControlModifier,
         {0, 20, 20, 30, 30, 40, 40, 60},
         "Move Clip"},
        {"the first one, past the next",
         10,
         75,
         Qt::ControlModifier,
         {30, 40, 40, 60, 60, 80, 80, 90},
         "Move Clip"},
        {"the last one, which has no end",
         85,
         99,
         Qt::ControlModifier,
         {0, 20, 30, 40, 40, 60, 94, 104},
         "Move Clip"},
        {"the first one, with the track",
         10,
         15,
         Qt::ControlModifier,
         {5, 25, 30, 40, 40, 60, 80, 90},
         "Move Clip"},
        {"the end of a gap", 29.8, 24.8, {}, {0, 20, 25, 35, 35, 55, 75, 85}, "Segments"},
        {"a split, which opens", 40, 43, Qt::ControlModifier, {0, 20, 30, 40, 43, 63, 83, 93}, "Segments"},
    };
    for (const auto &each : cases) {
        drag(at(each.from), at(each.to), each.keys);
        EXPECT_EQ(clips(), each.wanted) << each.what;
        EXPECT_EQ(document->undoManager()->undoName(), each.undoName) << each.what;
        document->undoManager()->undo();
        EXPECT_EQ(clips(), before) << each.what;
        EXPECT_FALSE(document->undoManager()->canUndo()) << each.what;
    }

    press(at(35), Qt::ControlModifier);
    QTest::mouseMove(list->windowHandle(), at(33));
    QTest::keyClick(&view(), Qt::Key_Escape);
    release(at(33), Qt::ControlModifier);
    EXPECT_EQ(clips(), before);
    EXPECT_FALSE(document->undoManager()->canUndo());
}

TEST_F(TrackViews, LockGapsSoThatTheirClipsMoveTogether) {
    drag(at(70, 0.5), at(70, 0.5));
    EXPECT_TRUE(tracks[0]->gaps()[2].locked);
    drag(at(50), at(53), Qt::ControlModifier);
    EXPECT_THAT(clips(), ElementsAre(0, 20, 30, 40, 43, 63, 83, 93));
    document->undoManager()->undo();
    document->undoManager()->undo();
    EXPECT_FALSE(tracks[0]->gaps()[2].locked);
}

TEST_F(TrackViews, CopyAClipIntoAnotherTrack) {
    drag(at(35), at(75, 0.4, 1), Qt::ControlModifier);
    EXPECT_TRUE(comesTrue([&] { return clips(1).size() == 4; }));
    EXPECT_THAT(clips(1), ElementsAre(0, 50, 70, 80));
    EXPECT_EQ(clips().size(), 8);

    const auto isDone = [&] { return !document->accessController()->beingAccessed(); };
    EXPECT_TRUE(comesTrue(isDone));
    drag(at(35), at(59, 0.4, 1), Qt::ControlModifier);
    EXPECT_TRUE(comesTrue([&] { return clips(1).size() == 6 && isDone(); }));
    EXPECT_THAT(clips(1), ElementsAre(0, 50, 54, 64, 70, 80)) << "what lies later stays";
    document->undoManager()->undo();
    EXPECT_THAT(clips(1), ElementsAre(0, 50, 70, 80));
}

TEST_F(TrackViews, ShowWhereAClipOfAnotherTrackWillLie) {
    const auto changed = [this, before = view(1).grab().toImage()] {
        const QImage now = view(1).grab().toImage();
        std::vector<int> columns;
        for (int x = 0; x < now.width(); x++)
            if (now.pixel(x, 20) != before.pixel(x, 20))
                columns.push_back(x);
        return columns;
    };
    press(at(35), Qt::ControlModifier);
    send(QEvent::MouseMove, at(36), Qt::ControlModifier);
    send(QEvent::MouseMove, at(70, 0.4, 1), Qt::ControlModifier);
    ASSERT_EQ(changed().size(), 100);
    // The pointer holds the clip in its middle.
    EXPECT_EQ(changed().front(), 650);
    send(QEvent::MouseMove, at(25, 0.4, 1), Qt::ControlModifier);
    EXPECT_EQ(changed().back(), 599) << "what lies there makes room";
    send(QEvent::MouseMove, at(35), Qt::ControlModifier);
    EXPECT_TRUE(changed().empty());
    send(QEvent::MouseButtonRelease, at(35), Qt::ControlModifier);
}

TEST_F(TrackViews, KeepADraggedClipInTimeWithTheOthers) {
    drag(at(35), at(35.3, 0.4, 1), Qt::ControlModifier); // the hand trembles on its way to the other track
    ASSERT_TRUE(comesTrue([&] {
        return tracks[1]->sound()->length() == 60'000 && !document->accessController()->beingAccessed();
    }));
    EXPECT_EQ(tracks[1]->sound()->selection(), QMSoundSelection(30'000, 40'000));

    document->markers()->addMarker({"A", 36'000, 0});
    drag(at(35), at(31.2), Qt::ControlModifier); // the clip's end is close to the marker
    EXPECT_EQ(tracks[0]->content().clips()[1].end, 36'000);

    press(at(33), Qt::ControlModifier);
    send(QEvent::MouseMove, at(33.9), Qt::ControlModifier);
    send(QEvent::MouseMove, at(33.2), Qt::ControlModifier | Qt::ShiftModifier);
    send(QEvent::MouseButtonRelease, at(33.2), Qt::ControlModifier | Qt::ShiftModifier);
    EXPECT_EQ(tracks[0]->content().clips()[1].end, 36'200);
}

TEST_F(TrackViews, DragThePointsOfAnEnvelope) {
    UserDefaults::standard().setValue("QMShowVolumes", true);
    const QMVolumeList &list = *tracks[1]->volumes();
    const QMVolumeList::Points before = list.volumes();
    drag(at(20, 0.5, 1), at(20, 0.5, 1), Qt::ControlModifier);
    EXPECT_EQ(list.volumes().size(), 3);
    document->undoManager()->breakGroup();
    drag(at(20, 0.5, 1), at(25, 0.25, 1));
    ASSERT_EQ(list.volumes().size(), 3);
    EXPECT_EQ(list.volumes()[1].position, 25'000);
    EXPECT_NEAR(list.volumes()[1].volume, 1.5, 0.02);
    drag(at(25, 0.25, 1), at(99, 0.75, 1)); // a point can't be dragged beyond the next one
    EXPECT_EQ(list.volumes()[1].position, 49'998);
    document->undoManager()->undo();
    EXPECT_EQ(list.volumes()[1].position, 25'000);
    drag(at(25, 0.25, 1), at(25, 0.25, 1), Qt::ControlModifier);
    EXPECT_EQ(list.volumes(), before);
    for (int i = 0; i < 2; ++i)
        document->undoManager()->undo();
    EXPECT_EQ(list.volumes().size(), 3);

    // The point at the end of a clip only moves up and down.
    drag(at(0, 0.5, 1), at(10, 0.75, 1));
    EXPECT_EQ(list.volumes()[0].position, 0);
    EXPECT_NEAR(list.volumes()[0].volume, 0.5, 0.02);
}

TEST_F(TrackViews, SelectWithinAClipAndScrollAlong) {
    const struct {
        double from, to;
        QMSoundSelection wanted;
    } drags[] = {{35, 70, {35'000, 40'000}},
                 {25, 50, {30'000, 40'000}}, // the selection reaches from a gap to the first clip
                 {73, 35, {40'000, 60'000}},
                 {64, 68, {68'000, 68'000}}};
    for (const auto &[from, to, wanted] : drags) {
        tracks[0]->sound()->setSelection({});
        drag(at(from), at(to));
        EXPECT_EQ(tracks[0]->sound()->selection(), wanted) << from;
    }
    drag(at(10, 0.5, 1), at(10, 0.5, 1));
    EXPECT_EQ(document->currentTrack(), tracks[1]);
    EXPECT_FALSE(view(0).isActive());

    press(at(10, 0.5, 1));
    QTest::mouseMove(list->windowHandle(), at(-1, 0.5, 1));
    EXPECT_TRUE(comesTrue([&] { return window.scrolled > 0; }));
    release(at(5, 0.5, 1));

    QTest::keyClick(&view(1), Qt::Key_M, Qt::ShiftModifier);
    ASSERT_EQ(document->markers()->markers().size(), 1);
    EXPECT_EQ(document->markers()->markers()[0].position, 5000);
}

TEST_F(TrackViews, CatchAtClipsMarkersAndThePlayHead) {
    document->markers()->addMarker({"A", 15'000, 0});
    document->playback().controller().setPlayerPos(25'000);
    const auto selection = [&] { return tracks[1]->sound()->selection(); };
    drag(at(14.7, 0.4, 1), at(25.3, 0.4, 1));
    EXPECT_EQ(selection(), QMSoundSelection(15'000, 25'000));
    drag(at(5, 0.4, 1), at(40.2, 0.4, 1)); // close to the end of a clip in the other track
    EXPECT_EQ(selection(), QMSoundSelection(5000, 40'000));

    press(at(10, 0.4, 1));
    send(QEvent::MouseMove, at(15.2, 0.4, 1), Qt::ControlModifier);
    EXPECT_EQ(selection(), QMSoundSelection(10'000, 15'200));
    send(QEvent::MouseButtonRelease, at(15.2, 0.4, 1), Qt::ControlModifier);
}

/// Selecting works in the same way at each height of a track.
TEST_F(TrackViews, SelectInAllChannelsAndChangeNothing) {
    UserDefaults::standard().setValue("QMShowVolumes", true);
    tracks.push_back(trackOf(QMSoundData::silence({44100, 2, 1}, 50'000)));
    document->addTrack(tracks[2]);
    view(1).setZoomLevel(Zoom, -1500);
    list->addTrack(tracks[2], 2)->soundView()->setZoomLevel(Zoom, -1500);
    QCoreApplication::processEvents();
    document->markers()->replaceMarkersWith({{"A", 10'000, 0}, {"B", 30'000, 0}});
    document->undoManager()->clear();
    const auto state = document->state();
    const struct {
        const char *what;
        double from, to; ///< points from the start of the sound
        int clicks;
        QMSoundSelection wanted;
    } gestures[] = {
        {"click", 205, 205, 1, {20'500, 20'500}},
        {"drag", 205, 265, 1, {20'500, 26'500}},
        {"drag back", 265, 205, 1, {20'500, 26'500}},
        {"drag from the very start", 0, 60, 1, {0, 6000}},
        {"drag from before the start", -10, 60, 1, {0, 6000}},
        {"drag beyond the end", 400, 600, 1, {40'000, 50'000}},
        {"drag close to a marker", 205, 303, 1, {20'500, 30'000}},
        {"click close to a marker", 98, 98, 1, {10'000, 10'000}},
        {"double click between markers", 205, 205, 2, {10'000, 30'000}},
        {"double click behind them", 405, 405, 2, {30'000, 50'000}},
        {"triple click", 205, 205, 3, {0, 50'000}},
    };
    for (const int track : {1, 2}) {
        for (double part = 0.05; part < 1; part += 0.1) {
            for (const auto &[what, from, to, clicks, wanted] : gestures) {
                // A selection without a length has no edges to drag.
                tracks[size_t(track)]->sound()->setSelection({45'000, 45'000});
                const auto place = [&, track = track](double x) { return at((x + 15.01) / 10, part, track); };
                if (clicks > 1)
                    QTest::mouseDClick(list->windowHandle(), Qt::LeftButton, {}, place(from));
                if (clicks == 3)
                    clickAtOnce(place(from));
                if (clicks == 1)
                    drag(place(from), place(to));
                EXPECT_EQ(tracks[size_t(track)]->sound()->selection(), wanted)
                    << what << " at " << part << " of track " << track;
            }
        }
    }
    EXPECT_EQ(document->state(), state);
    EXPECT_FALSE(document->undoManager()->canUndo());
}

TEST_F(TrackViews, OrderTracksByDroppingThem) {
    const auto drop = [&](const QMTrack &track, int y, Qt::KeyboardModifiers keys = {}) {
        const std::unique_ptr<QMimeData> data(mimeForTrack(track));
        constexpr Qt::DropActions any = Qt::MoveAction | Qt::CopyAction;
        QDragEnterEvent enter({50, y}, any, data.get(), Qt::LeftButton, keys);
        QCoreApplication::sendEvent(list.get(), &enter);
        EXPECT_TRUE(enter.isAccepted());
        QDropEvent event({50, double(y)}, any, data.get(), Qt::LeftButton, keys);
        QCoreApplication::sendEvent(list.get(), &event);
    };
    drop(*tracks[0], 590);
    EXPECT_THAT(document->tracks(), ElementsAre(tracks[1], tracks[0]));
    document->undoManager()->undo();
    EXPECT_THAT(document->tracks(), ElementsAre(tracks[0], tracks[1]));
    drop(*tracks[1], 10, Qt::ControlModifier);
    EXPECT_TRUE(comesTrue([&] { return document->tracks().size() == 3; }));
    EXPECT_EQ(document->indexOf(tracks[1]), 2);
}

TEST_F(TrackViews, MakeTheLineOfVolumesClearUnderThePointer) {
    UserDefaults::standard().setValue("QMShowVolumes", true);
    const QImage calm = view().grab().toImage();
    const int line = (calm.height() - 1) / 2;
    const QImage part = view().grab(QRect(333, 0, 100, calm.height())).toImage();
    for (int x = 0; x < part.width(); x++)
        EXPECT_LT(differenceOf(part.pixel(x, line), calm.pixel(333 + x, line)), 20) << "dashes stay";
    QTest::mouseMove(list->windowHandle(), at(5, 0.5));
    EXPECT_NE(view().grab().toImage(), calm);
    QTest::mouseMove(list->windowHandle(), at(5, 0.2));
    EXPECT_EQ(view().grab().toImage(), calm);
}

TEST_F(TrackViews, HaveControlsThatLeaveSpaceToPlayback) {
    QMTrackView *const first = list->viewForTrack(tracks[0]);
    const auto buttons = first->findChildren<QToolButton *>();
    // The button for effects is hidden, since no effects can be shown here.
    ASSERT_EQ(buttons.size(), 3);
    const int height = view(1).height();
    click(buttons[0]);
    EXPECT_EQ(tracks[0]->metadata()->value("collapsed"), false);
    EXPECT_TRUE(comesTrue([&] { return first->height() == 28; }));
    EXPECT_GT(view(1).height(), height);
    click(buttons[0]);
    EXPECT_TRUE(comesTrue([&] { return view(1).height() == height; }));

    click(buttons[2]);
    EXPECT_EQ(tracks[0]->metadata()->value("mute"), true);
    QTest::keyClick(buttons[2], Qt::Key_Space);
    EXPECT_EQ(tracks[0]->metadata()->value("mute"), true);
    document->undoManager()->undo();
    EXPECT_FALSE(tracks[0]->metadata()->value("mute").toBool());

    type(first->textView(), "My voice");
    QTest::keyRelease(first->textView(), Qt::Key_Return); // an input method has used its press
    EXPECT_TRUE(first->textView()->hasFocus());
    QTest::keyClick(first->textView(), Qt::Key_Return);
    EXPECT_EQ(tracks[0]->name(), "My voice");
    EXPECT_EQ(document->undoManager()->undoName(), "Rename Track");
}

TEST_F(TrackViews, ShowEffectsBesideTheWaveformAlsoOfACollapsedTrack) {
    QWidget *rack = nullptr;
    makeTrackPanel = [&](const auto &, auto &) { return rack = new QWidget; };
    const auto restored = qScopeGuard([] { makeTrackPanel = nullptr; });
    tracks[0]->metadata()->setValue("collapsed", false);
    QMTrackView view(tracks[0], *document);
    view.resize(800, 200);
    view.show();
    auto *effects = view.findChildren<QToolButton *>()[1];
    EXPECT_EQ(effects->text(), "Effects");
    effects->click();
    ASSERT_TRUE(rack);
    EXPECT_TRUE(rack->isVisible());
    EXPECT_TRUE(view.soundView()->isVisible());
    EXPECT_EQ(rack->parentWidget()->geometry().right(), view.width() - 1);
    effects->click();
    EXPECT_FALSE(rack->isVisible());
}
