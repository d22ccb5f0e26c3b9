#include "app/units/QMAudioUnitsHolder.h"
#include "tests/app/roads/Roads.h"
#include "tests/support/TestUnits.h"

#include <QAbstractSpinBox>
#include <QToolButton>

/// Types the level of the unit whose dialog is in front, and applies it with Return.
static void applyLevel(const QString &level) {
    const auto field = [] {
        QWidget *dialog = dialogInFront();
        return dialog ? dialog->findChild<QAbstractSpinBox *>() : nullptr;
    };
    ASSERT_TRUE(comesTrue([&] { return field() && field()->isVisible(); }));
    type(field(), level, Qt::Key_Return);
    EXPECT_TRUE(comesTrue([] { return !dialogInFront(); }));
}

TEST_F(Roads, ApplyAnEffectUnitAndARackOfThem) {
    const auto sound = QMSoundDocument::documentFromTracks({trackOf(dataOf(std::vector(10, 0.125F)))});
    activate(*sound->window());
    // The menu has no units until they have been looked up.
    ASSERT_TRUE(QMAudioUnitsHolder::holderForUri("urn:test:level"));
    const auto sample = [&] { return integersOf(sound->tracks()[0]->sound()->data())[0]; };
    choose(*sound->window(), "Effects", "Effect Units");
    choose("Test Level...");
    applyLevel("2");
    EXPECT_TRUE(comesTrue([&] { return sample() == 8192; })) << sample();

    choose(*sound->window(), "Effects", "Effect Units");
    choose("Effect Unit Rack...");
    ASSERT_TRUE(comesTrue([] { return dialogInFront() != nullptr; }));
    // The key's event lasts as long as the menu.
    QTimer::singleShot(0, dialogInFront(), [] { choose("Test Level"); });
    QTest::keyClick(dialogInFront()->windowHandle(), Qt::Key_Return);
    applyLevel("3");
    EXPECT_TRUE(comesTrue([&] { return sample() == 24576; })) << sample();
}

TEST_F(Roads, OpenTheRackOfATrackWithKeys) {
    QWidget *window = _document->window();
    const auto buttons = window->findChildren<QToolButton *>();
    const auto effects = std::ranges::find(buttons, "Effects", &QToolButton::text);
    ASSERT_NE(effects, buttons.end());
    const auto focused = [window] { return window->focusWidget()->accessibleName().toStdString(); };
    (*effects)->setFocus();
    QTest::keyClick(window->windowHandle(), Qt::Key_Return);
    EXPECT_EQ(focused(), "Add Effect");
    QTest::keyClick(window->windowHandle(), Qt::Key_Escape);
    EXPECT_EQ(focused(), "Waveform of Track 1");
    QTest::keyClick(window->windowHandle(), Qt::Key_F6);
    EXPECT_EQ(focused(), "Add Effect");
}
