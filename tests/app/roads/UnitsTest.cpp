#include "tests/app/roads/Roads.h"
#include "tests/support/TestUnits.h"

#include <QAbstractSpinBox>

/// Types the level of the unit that is shown, and takes it over with Return, as in any other effect.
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
    const auto sound = QMSoundDocument::documentFromTracks({trackOf(steady(1000, 10))});
    activate(*sound->window());
    const auto sample = [&] { return integersOf(sound->tracks()[0]->sound()->data())[0]; };
    choose(*sound->window(), "Effects", "Audio Units");
    choose("Test Level...");
    applyLevel("2");
    EXPECT_TRUE(comesTrue([&] { return sample() == 2000; })) << sample();

    choose(*sound->window(), "Effects", "Audio Units");
    choose("Rack...");
    ASSERT_TRUE(comesTrue([] { return dialogInFront() != nullptr; }));
    for (auto *button : dialogInFront()->findChildren<QAbstractButton *>())
        if (button->text() == "+")
            choose(button, "Test Level");
    applyLevel("3");
    EXPECT_TRUE(comesTrue([&] { return sample() == 6000; })) << sample();
}
