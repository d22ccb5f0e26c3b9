#include "app/units/QMAudioUnitsHolder.h"
#include "tests/app/roads/Roads.h"
#include "tests/support/TestUnits.h"

#include <QAbstractSpinBox>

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
    for (auto *button : dialogInFront()->findChildren<QAbstractButton *>())
        if (button->text() == "+")
            choose(button, "Test Level");
    applyLevel("3");
    EXPECT_TRUE(comesTrue([&] { return sample() == 24576; })) << sample();
}
