#include "app/markers/QMMarkerViewController.h"

#include "app/markers/QMMarkerView.h"
#include "tests/app/markers/MarkerWindow.h"

#include <QComboBox>
#include <QLineEdit>
#include <QPlainTextEdit>
#include <gmock/gmock.h>

using testing::ElementsAreArray;
using Markers = QMMarkerList::Markers;

namespace {

struct MarkerPopover : MarkerWindow {
    QWidget *open(const QMMarker &marker) const {
        window->editMarker(marker);
        return popover();
    }
    QWidget *open(size_t index) const { return open(markers()[index]); }
    static QWidget *popover() {
        return dynamic_cast<QMMarkerViewController *>(QApplication::activePopupWidget());
    }
    template <class Field> static Field *field() { return popover()->findChild<Field *>(); }
    static void press(Qt::Key key, Qt::KeyboardModifiers modifiers = {}) {
        QTest::keyClick(popover()->windowHandle(), key, modifiers);
        QCoreApplication::processEvents();
    }
    template <class Field> static void enter(const QString &text) {
        field<Field>()->setFocus();
        type(text);
    }
    static void enterName(const QString &name) { enter<QPlainTextEdit>(name); }
};

/// The fields show less than a marker may hold: positions only to the millisecond, and other white space as
/// blanks.
TEST_F(MarkerPopover, ChangesNothingWhenNothingWasEntered) {
    const Markers odd = {{QString("Hard") + QChar(QChar::Nbsp) + "blank\nand line", 12'345, 33}};
    document->markers()->replaceMarkersWith(odd);
    const auto state = document->state();
    auto *strip = window->findChild<QMMarkerView *>();
    const QPoint flag = strip->mapTo(window, strip->boundsForLocation(12'345).center());
    QTest::mouseDClick(window->windowHandle(), Qt::LeftButton, {}, flag);
    ASSERT_TRUE(popover());
    press(Qt::Key_Return);
    EXPECT_FALSE(popover());
    EXPECT_THAT(markers(), ElementsAreArray(odd));
    EXPECT_EQ(document->state(), state);
}

TEST_F(MarkerPopover, TakesOverWhatWasEnteredUnlessCancelled) {
    const QMMarker edited{"Bridge", 44'100, 5};
    const std::pair<const char *, Markers> cases[] = {{"OK", {edited, before[1], before[2]}},
                                                      {"outside", {edited, before[1], before[2]}},
                                                      {"Cancel", before},
                                                      {"delete", {before[1], before[2]}}};
    for (const auto &[end, expected] : cases) {
        QWidget *popover = open(0);
        enterName("Bridge");
        enter<QLineEdit>("0' 01'' 000");
        field<QComboBox>()->setCurrentIndex(5);
        if (end == std::string("outside"))
            QTest::mouseClick(popover->windowHandle(), Qt::LeftButton, {}, {-50, -50});
        else if (end == std::string("delete"))
            for (auto *button : popover->findChildren<QAbstractButton *>())
                if (button->accessibleName() == "Delete Marker")
                    button->click();
        if (end == std::string("OK") || end == std::string("Cancel"))
            click(popover, end);
        EXPECT_FALSE(this->popover()) << end;
        EXPECT_THAT(markers(), ElementsAreArray(expected)) << end;
        if (markers() != before)
            undo();
        EXPECT_THAT(markers(), ElementsAreArray(before)) << end;
    }
}

TEST_F(MarkerPopover, StaysOpenUntilItsPositionCanBeRead) {
    open(0);
    enter<QLineEdit>("soon");
    press(Qt::Key_Return);
    ASSERT_TRUE(popover());
    enter<QLineEdit>("1.5");
    press(Qt::Key_Return);
    EXPECT_FALSE(popover());
    EXPECT_EQ(markers().front(), (QMMarker{"Verse", 66'150, 1}));
}

TEST_F(MarkerPopover, StepsToTheNextMarkerAndKeepsItsPlaceOnTheScreen) {
    document->markers()->removeMarker(before[0]);
    window->scrollToZoom(50'000, 20);
    const QWidget *popover = open({"New", 100'001, 1});
    const QPoint place = popover->pos();
    enterName("First");
    press(Qt::Key_Right, Qt::AltModifier);
    EXPECT_EQ(field<QPlainTextEdit>()->toPlainText(), "Chorus");
    EXPECT_NEAR(popover->x(), place.x(), 2);
    enterName("Never");
    // The popover opened for a new marker, but it shows an older one now, which Escape must not remove.
    press(Qt::Key_Escape);
    EXPECT_THAT(markers(), ElementsAreArray(Markers{{"First", 100'001, 1}, before[1], before[2]}));
}

TEST_F(MarkerPopover, GoesOnWithItsMarkerWhereThereIsNoNext) {
    open(2);
    enterName("Last");
    press(Qt::Key_Right, Qt::AltModifier);
    enterName("Very last");
    press(Qt::Key_Return);
    EXPECT_THAT(markers(), ElementsAreArray(Markers{before[0], before[1], {"Very last", 300'003, 3}}));
}

TEST_F(MarkerPopover, LeavesNoTraceOfANewMarkerThatWasCancelled) {
    const auto state = document->state();
    const auto press = [&](Qt::Key key) { QTest::keyClick(window->windowHandle(), key); };
    select(50'000, 50'000);
    press(Qt::Key_M);
    ASSERT_TRUE(popover());
    const QString name = field<QPlainTextEdit>()->toPlainText();
    this->press(Qt::Key_Escape);
    EXPECT_EQ(document->state(), state);
    EXPECT_FALSE(document->undoManager()->canUndo());

    press(Qt::Key_M);
    EXPECT_EQ(field<QPlainTextEdit>()->toPlainText(), name);
    this->press(Qt::Key_Return);
    EXPECT_EQ(markers().front(), (QMMarker{name, 50'000, markers().front().colorIndex}));
    EXPECT_EQ(undoName(), "Add Marker");
    undo();
    EXPECT_THAT(markers(), ElementsAreArray(before));
}

TEST_F(MarkerPopover, OpensTheMarkerThatIsThereAlready) {
    select(200'002, 200'002);
    QTest::keyClick(window->windowHandle(), Qt::Key_M);
    ASSERT_TRUE(popover());
    EXPECT_EQ(field<QPlainTextEdit>()->toPlainText(), "Chorus");
    press(Qt::Key_Escape);
    QTest::keyClick(window->windowHandle(), Qt::Key_M, Qt::ShiftModifier);
    EXPECT_THAT(markers(), ElementsAreArray(before));
}

} // namespace
