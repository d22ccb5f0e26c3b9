#include "app/markers/QMMarkerController.h"

#include "app/document/QMDocumentPlayback.h"
#include "app/markers/MarkerTable.h"
#include "app/markers/QMMarkerView.h"
#include "framework/controls/QMTableView.h"
#include "platform/desktop/Refresh.h"
#include "platform/system/UserDefaults.h"
#include "tests/app/markers/MarkerWindow.h"

#include <QComboBox>
#include <gmock/gmock.h>

using platform::UserDefaults;
using testing::ElementsAreArray;
using Markers = QMMarkerList::Markers;

namespace {

struct MarkerPalette : MarkerWindow {
    MarkerPalette() {
        palette.show();
        Q_EMIT platform::Refresh::shared().due();
    }

    QPoint placeOf(int row, int column) const {
        const QModelIndex index = table->model()->index(row, column);
        return table->viewport()->mapTo(&palette, table->visualRect(index).center());
    }
    void click(int row) {
        activate(palette);
        QTest::mouseClick(palette.windowHandle(), Qt::LeftButton, {}, placeOf(row, MarkerTable::Name));
    }
    void edit(int row, int column) {
        click(row);
        QTest::mouseDClick(palette.windowHandle(), Qt::LeftButton, {}, placeOf(row, column));
        QCoreApplication::processEvents();
    }
    QString text(int row, int column) const { return table->model()->index(row, column).data().toString(); }

    QMMarkerController palette;
    QMTableView *table = palette.findChild<QMTableView *>();
};

TEST_F(MarkerPalette, RenamesMovesAndRecolorsEachInAStep) {
    activate(palette);
    QTest::keyClick(palette.windowHandle(), Qt::Key_F2);
    type("Bridge", Qt::Key_Return);
    edit(0, MarkerTable::Position);
    type("0' 05'' 000", Qt::Key_Return);
    EXPECT_EQ(text(1, MarkerTable::Name), "Bridge") << "the rows are in their order";
    edit(2, MarkerTable::Color);
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Home);
    QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    QCoreApplication::processEvents();
    const QMMarker moved{"Bridge", 220'500, 1}, black{"End", 300'003, 0};
    EXPECT_THAT(markers(), ElementsAreArray(Markers{before[1], moved, black}));
    EXPECT_EQ(table->model()->index(1, MarkerTable::Color).data(Qt::AccessibleTextRole), "Red");
    for (const Markers &expected : {Markers{before[1], moved, before[2]},
                                    Markers{{"Bridge", 100'001, 1}, before[1], before[2]}, before}) {
        undo();
        EXPECT_THAT(markers(), ElementsAreArray(expected));
    }
    EXPECT_FALSE(document->undoManager()->canUndo());
}

TEST_F(MarkerPalette, LeavesAMarkerWhoseTextsWereOnlyLookedAt) {
    const auto state = document->state();
    for (const int column : {MarkerTable::Name, MarkerTable::Position}) {
        edit(0, column);
        QTest::keyClick(QApplication::focusWidget(), Qt::Key_Return);
    }
    EXPECT_THAT(markers(), ElementsAreArray(before));
    EXPECT_EQ(document->state(), state);
}

TEST_F(MarkerPalette, ShowsTheChosenMarkerInTheMiddleAndPassesKeysOn) {
    window->scrollToZoom(0, 20);
    click(1);
    EXPECT_NEAR((window->leftPos() + window->rightPos()) / 2, 200'002, 20);
    EXPECT_DOUBLE_EQ(window->zoomLevel(), 20);
    QInputMethodQueryEvent query(Qt::ImEnabled);
    QCoreApplication::sendEvent(table, &query);
    EXPECT_FALSE(query.value(Qt::ImEnabled).toBool()) << "input methods get the keys first";
    QTest::keyClick(palette.windowHandle(), Qt::Key_Space);
    EXPECT_TRUE(document->playback().isPlaying());
    QTest::keyClick(palette.windowHandle(), Qt::Key_Space);
    QTest::keyClick(palette.windowHandle(), Qt::Key_Down, Qt::ShiftModifier);
    QTest::keyClick(palette.windowHandle(), Qt::Key_Delete);
    EXPECT_THAT(markers(), ElementsAreArray(Markers{before[0]}));
    QTest::keyClick(palette.windowHandle(), Qt::Key_Z, Qt::ControlModifier);
    EXPECT_THAT(markers(), ElementsAreArray(before));
}

TEST_F(MarkerPalette, OpensInTheCornerAndLaterWhereTheUserLeftIt) {
    palette.close();
    QWidget front;
    const QRect room = front.screen()->availableGeometry();
    activate(front);
    palette.resize(150, 200);
    UserDefaults::standard().setValue("QMMarkerController", {});
    palette.show();
    EXPECT_EQ(palette.frameGeometry().right(), room.right());
    EXPECT_LT(palette.frameGeometry().bottom(), room.bottom()); // there, a document has its sliders
    palette.move(room.center());
    palette.close();
    palette.show();
    EXPECT_EQ(palette.pos(), room.center());
    // The desktop may end the editor without closing its windows.
    palette.move(room.topLeft());
    activate(palette);
    activate(front);
    EXPECT_EQ(UserDefaults::standard().value("QMMarkerController").toList()[0], palette.geometry().left());
    UserDefaults::standard().setValue("QMMarkerController", {});
}

TEST_F(MarkerPalette, IsEmptyWithoutASound) {
    EXPECT_EQ(table->model()->rowCount(), 3);
    QWidget sonogram;
    sonogram.show();
    document->close();
    Q_EMIT platform::Refresh::shared().due();
    EXPECT_EQ(table->model()->rowCount(), 0);
}

/// A change of the list keeps the selected row, and updates only the rows that changed, which keeps it quick.
TEST_F(MarkerPalette, FollowsTheListRowByRow) {
    Markers many;
    for (int i = 0; i < 5000; ++i)
        many.push_back({"M" + QString::number(i), i * 80LL, i % 6});
    document->markers()->replaceMarkersWith(many);
    document->undoManager()->breakGroup();
    table->selectRow(4000);
    const QPersistentModelIndex last = table->model()->index(4999, 0), chosen = table->currentIndex();
    document->markers()->removeMarkers(document->markers()->markersFrom(800, 1599));
    EXPECT_EQ(last.row(), 4989);
    EXPECT_EQ(chosen.row(), 3990);
    EXPECT_TRUE(table->selectionModel()->isRowSelected(3990));
    undo();
    EXPECT_EQ(last.row(), 4999);
    for (const int row : {0, 9, 10, 19, 20, 4999})
        EXPECT_EQ(text(row, MarkerTable::Name), many[size_t(row)].name);
}

} // namespace
