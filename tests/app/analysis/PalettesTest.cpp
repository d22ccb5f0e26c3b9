/*
 * Checks how a colour palette blends between its points, what it keeps of a damaged dictionary,
 * and how its view edits it by mouse and keyboard. The tests read a palette back as positions
 * rounded to hundredths, so that they can be compared exactly. The steps of the view's test build
 * on each other: the keys act on the colour that the first drag added.
 */
#include "app/analysis/QMColorPaletteView.h"
#include "tests/support/Hands.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

static std::vector<double> positions(const QMColorPalette &palette) {
    std::vector<double> positions;
    for (const auto &point : palette.points())
        positions.push_back(std::round(point.position * 100) / 100);
    return positions;
}

TEST(QMColorPalette, BlendsBetweenItsPoints) {
    const QMColorPalette plain;
    EXPECT_EQ(plain.colors(256).front(), qRgb(255, 255, 255));
    EXPECT_EQ(plain.colors(256).back(), qRgb(0, 0, 0));
    EXPECT_EQ(plain.colorAtPosition(0.5).red(), 128);
    EXPECT_EQ(plain.colorAtPosition(-3).red(), 255);
    // A palette made from its own dictionary must give the same colours.
    EXPECT_EQ(QMColorPalette(plain.dictionary()).colors(), plain.colors());
}

TEST(QMColorPalette, TakesWhatMakesSenseOfAFile) {
    const QVariantMap red = {{"r", 1}, {"g", 0}, {"b", 0}};
    const auto from = [](const QVariantList &points) { return QMColorPalette({{"colorList", points}}); };
    EXPECT_EQ(from({}).colors(), QMColorPalette().colors());
    // Only the first entry has a colour, and its position of 7 is limited to 1. The number 3 and
    // the entry without a colour are dropped. The single point that is left colours all positions,
    // so 0.2 is red too.
    const QMColorPalette odd = from({QVariantMap{{"pos", 7}, {"color", red}}, 3, QVariantMap{{"pos", 0.5}}});
    EXPECT_THAT(positions(odd), ElementsAre(1));
    EXPECT_EQ(odd.colorAtPosition(0.2), QColor(Qt::red));
}

TEST(QMColorPaletteView, AddsMovesAndRemovesColors) {
    QMColorPaletteView view;
    view.resize(230, 70); // 200 points lie between the margins
    view.setColorPalette(QMColorPalette());
    activate(view);
    int edits = 0;
    QObject::connect(&view, &QMColorPaletteView::edited, [&edits] { ++edits; });
    const auto drag = [&](int from, int to) {
        QTest::mousePress(&view, Qt::LeftButton, {}, {from, 40});
        // The event is built by hand to say that no button changed while the left one is held
        // down.
        QMouseEvent move(QEvent::MouseMove, QPointF(to, 40), QPointF(to, 40), Qt::NoButton, Qt::LeftButton,
                         {});
        QApplication::sendEvent(&view, &move);
        QTest::mouseRelease(&view, Qt::LeftButton, {}, {to, 40});
    };
    // With margins of 15 points, the press at 115 adds a colour at (115 - 15) / 200 = 0.5, and the
    // move takes it to (65 - 15) / 200 = 0.25.
    drag(115, 65);
    EXPECT_THAT(positions(*view.colorPalette()), ElementsAre(0, 0.25, 1));
    EXPECT_EQ(edits, 2);
    drag(15, 100); // the colours at both ends stay
    // Both places lie in the left margin, so no colour is added.
    drag(5, 6);
    EXPECT_THAT(positions(*view.colorPalette()), ElementsAre(0, 0.25, 1));

    // The colour at 0.25 is still the chosen one after the two drags without effect. Both keys
    // together move it by about 0.01.
    QTest::keyClick(&view, Qt::Key_Right);
    QTest::keyClick(&view, Qt::Key_Right, Qt::ControlModifier);
    EXPECT_THAT(positions(*view.colorPalette()), ElementsAre(0, 0.26, 1));
    QTest::keyClick(&view, Qt::Key_Delete);
    EXPECT_THAT(positions(*view.colorPalette()), ElementsAre(0, 1));

    // The press adds a colour at 0.5, but the drag ends at (16 - 15) / 200 = 0.005, next to the
    // first colour, and the new one is gone.
    drag(115, 16); // too close to the first colour
    EXPECT_THAT(positions(*view.colorPalette()), ElementsAre(0, 1));
}
