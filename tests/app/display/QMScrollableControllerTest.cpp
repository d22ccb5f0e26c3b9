#include "app/display/QMScrollableController.h"

#include "app/display/QMScrollableView.h"
#include "platform/system/UserDefaults.h"

#include <QScrollBar>
#include <QTest>
#include <gtest/gtest.h>

namespace {

/// A window with a view of 1030 points, of which 1000 lie between the margins.
struct Window : QMScrollableController {
    explicit Window(double length) : QMScrollableController(15) {
        addView(&view);
        addView(&besideAxis, 39);
        setCentralWidget(&content);
        setViewWidth(1030);
        setLength(length);
    }
    ~Window() override { takeCentralWidget(); }

    using QMScrollableController::scroller;
    void moveToSelection() override {}
    void editMarker(const QMMarker &) override {}

    QWidget content;
    QMScrollableView view{&content}, besideAxis{&content};
};

TEST(QMScrollableController, LeavesAMarginAtBothEndsAndNothingMore) {
    Window window(1e6);
    window.scrollToZoom(-5000, 100);
    EXPECT_DOUBLE_EQ(window.leftPos(), -1500);
    EXPECT_DOUBLE_EQ(window.view.posToScreen(0), 15);
    EXPECT_DOUBLE_EQ(window.besideAxis.posToScreen(0), 54);
    window.scrollTo(5e6);
    EXPECT_DOUBLE_EQ(window.view.posToScreen(1e6), 1015);
    window.setLength(50'000); // shorter than the visible part
    EXPECT_DOUBLE_EQ(window.view.posToScreen(0), 15);
    EXPECT_FALSE(window.scroller()->isEnabled());
}

TEST(QMScrollableController, KeepsPlacesOfTenHoursToTheFrame) {
    const double tenHours = 10 * 3600 * 48000.0;
    Window window(tenHours);
    window.scrollToZoom(tenHours, 0.05);
    EXPECT_DOUBLE_EQ(window.view.posToScreen(tenHours), 1015);
    const double before = window.leftPos();
    window.scrollBy(20);
    EXPECT_NEAR(window.leftPos(), before - 1, 1e-6);
}

TEST(QMScrollableController, ShowsEverythingAlsoWhenItIsResized) {
    Window window(1e6);
    window.fitToView();
    window.setViewWidth(530);
    EXPECT_NEAR(window.view.posToScreen(0), 15, 1e-9);
    EXPECT_NEAR(window.view.posToScreen(1e6), 515, 1e-6);
}

TEST(QMScrollableController, TellsOnlyOfWhatChanged) {
    Window window(1e6);
    int changes = 0;
    QObject::connect(&window, &QMScrollableController::viewChanged, [&] { ++changes; });
    window.scrollToZoom(1000, 50);
    window.scrollToZoom(1000, 50);
    window.scrollTo(1000);
    EXPECT_EQ(changes, 1);
}

TEST(QMScrollableController, ItsScrollerStaysWhereItIsLetGo) {
    Window window(1e6);
    window.scrollToZoom(0, 100);
    QScrollBar &scroller = *window.scroller();
    scroller.setValue(scroller.maximum() / 2);
    const int value = scroller.value();
    EXPECT_NEAR(window.view.posToScreen(500'000), 515, 1);
    window.setViewWidth(1030);
    EXPECT_NEAR(scroller.value(), value, 2);

    const double before = window.leftPos();
    scroller.triggerAction(QAbstractSlider::SliderPageStepAdd);
    EXPECT_NEAR(window.leftPos() - before, 0.8 * window.display(), 1);
    scroller.setValue(0);
    EXPECT_NEAR(window.view.posToScreen(0), 15, 0.1);
}

struct Turn {
    QPoint angle;
    Qt::KeyboardModifiers modifiers;
    double zooms;   ///< the factor by which the zoom level grows
    double scrolls; ///< the part of the visible range by which the view scrolls towards the start
};

TEST(QMScrollableController, TurnsOfTheWheelScrollAndZoomAtThePointer) {
    const double zooms = std::exp(0.05 * QApplication::wheelScrollLines());
    for (const Turn &turn :
         {Turn{{0, 120}, Qt::ControlModifier, 1 / zooms, 0}, Turn{{0, -120}, Qt::ControlModifier, zooms, 0},
          Turn{{120, 0}, Qt::NoModifier, 1, 0.1}, Turn{{0, -120}, Qt::ShiftModifier, 1, -0.1}}) {
        Window window(1e6);
        window.scrollToZoom(200'000, 100);
        const double under = window.view.screenToPos(300), left = window.leftPos();
        const QPointF place = window.view.mapToGlobal(QPointF(300, 5));
        const QPoint pixels = turn.angle; // as X11's drivers report them
        QWheelEvent event(place, place, pixels, turn.angle, Qt::NoButton, turn.modifiers, Qt::NoScrollPhase,
                          false);
        QCoreApplication::sendEvent(&window, &event);
        EXPECT_NEAR(window.zoomLevel(), 100 * turn.zooms, 1e-9);
        if (turn.zooms != 1)
            EXPECT_NEAR(window.view.posToScreen(under), 300, 1);
        else
            EXPECT_NEAR(left - window.leftPos(), turn.scrolls * window.viewWidth(), 1e-6);
    }
}

} // namespace
