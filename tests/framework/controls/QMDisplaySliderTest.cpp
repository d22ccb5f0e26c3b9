#include "framework/controls/QMDisplaySlider.h"

#include "framework/controls/QMValueDisplayer.h"

#include <QTest>
#include <cmath>
#include <gtest/gtest.h>

namespace {

struct QMDisplaySliderTest : testing::Test {
    QMDisplaySliderTest() {
        window.resize(400, 200);
        slider.setGeometry(50, 80, 300, 30);
        slider.setRange(0, 100);
        slider.setProperty("divisor", 100);
        slider.setDisplay([](double value) { return QString("%1 dB").arg(value); });
        window.show();
    }

    /// Returns the displayer of the current value, or nullptr. Earlier displayers may still be fading.
    QMValueDisplayer *displayer() const {
        QMValueDisplayer *last = nullptr;
        for (QObject *child : window.children())
            if (auto *displayer = dynamic_cast<QMValueDisplayer *>(child))
                last = displayer;
        return last;
    }
    bool isGone() const {
        return QTest::qWaitFor([this] { return !displayer(); }, 3000);
    }

    QWidget window;
    QMDisplaySlider slider{&window};
};

TEST_F(QMDisplaySliderTest, ShowsTheValueBesideTheKnobForAsLongAsItIsHeld) {
    QTest::mousePress(&slider, Qt::LeftButton, {}, QPoint(5, 15));
    ASSERT_TRUE(displayer());
    EXPECT_EQ(displayer()->value(), "0 dB");
    QTest::mouseMove(&slider, QPoint(500, 15));
    EXPECT_EQ(displayer()->value(), "1 dB");
    QMouseEvent otherButton(QEvent::MouseButtonRelease, {500, 15}, slider.mapToGlobal(QPointF(500, 15)),
                            Qt::RightButton, Qt::LeftButton, {});
    QCoreApplication::sendEvent(&slider, &otherButton);
    QTest::qWait(300);
    ASSERT_TRUE(displayer());
    EXPECT_NEAR(displayer()->geometry().center().x(), 345, 6);
    EXPECT_LT(displayer()->geometry().bottom(), 95);
    QTest::mouseRelease(&slider, Qt::LeftButton, {}, QPoint(500, 15));
    EXPECT_TRUE(displayer());
    EXPECT_TRUE(isGone());

    slider.setProperty("showsBelow", true);
    QTest::mousePress(&slider, Qt::LeftButton, {}, QPoint(295, 15));
    EXPECT_GT(displayer()->geometry().top(), 95);
    slider.setEnabled(false);
    EXPECT_TRUE(isGone()) << "although the mouse's release will not reach it";
}

TEST_F(QMDisplaySliderTest, ShowsWhatKeysDoAndNothingThatCodeDoes) {
    slider.setValue(50);
    EXPECT_FALSE(displayer());
    QTest::keyClick(&slider, Qt::Key_Right);
    ASSERT_TRUE(displayer());
    EXPECT_EQ(displayer()->value(), "0.51 dB");
    EXPECT_EQ(slider.accessibleDescription(), "0.51 dB");
    EXPECT_TRUE(isGone());
    slider.setEnabled(false);
    QTest::mousePress(&slider, Qt::LeftButton, {}, QPoint(150, 15));
    EXPECT_FALSE(displayer());
}

TEST_F(QMDisplaySliderTest, BringsTheKnobToTheMouseAndLetsItBeDraggedOn) {
    int moves = 0;
    QObject::connect(&slider, &QSlider::actionTriggered, [&] { ++moves; }); // forms listen to this signal
    QTest::mousePress(&slider, Qt::LeftButton, {}, QPoint(150, 15));
    EXPECT_NEAR(slider.value(), 50, 1);
    EXPECT_EQ(moves, 1);
    QTest::mouseMove(&slider, QPoint(220, 15));
    EXPECT_NEAR(slider.value(), 75, 2);
    QTest::mouseRelease(&slider, Qt::LeftButton, {}, QPoint(220, 15));
}

TEST(QMDisplaySlider, TakesItsValueForALogarithmUnlessToldOtherwise) {
    QMDisplaySlider slider;
    slider.setProperty("divisor", 10000);
    slider.setRange(-100000, 200000);
    const std::pair<double, const char *> texts[] = {{0.25, "0.25"}, {1, "1.0"},     {99.5, "99.5"},
                                                     {440, "440"},   {2500, "2.5k"}, {22050, "22k"}};
    for (const auto &[shown, text] : texts) {
        slider.setValue(int(std::lround(std::log(shown) * 10000)));
        EXPECT_EQ(slider.accessibleDescription(), text);
    }
}

} // namespace
