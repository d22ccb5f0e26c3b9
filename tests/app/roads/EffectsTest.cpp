#include "tests/app/roads/Roads.h"

#include <QPushButton>

/// Opens a sound whose samples are 10000.
static std::shared_ptr<QMSoundDocument> openLoudSound() {
    const auto document = QMSoundDocument::documentFromTracks({trackOf(steady(10000, 10))});
    activate(*document->window());
    return document;
}

static int firstSample(const QMSoundDocument &document) {
    return integersOf(document.tracks()[0]->sound()->data())[0];
}

TEST_F(Roads, AmplifyByATypedNumber) {
    const auto sound = openLoudSound();
    opened("Effects", "Amplify...");
    type("-3,5", Qt::Key_Return);
    EXPECT_TRUE(comesTrue([&] { return firstSample(*sound) == 6683; })) << firstSample(*sound);
    choose(*sound->window(), "Tools", "Repeat Amplify");
    EXPECT_TRUE(comesTrue([&] { return firstSample(*sound) == 4467; })) << firstSample(*sound);
}

TEST_F(Roads, KeepAPresetAndComeBackToIt) {
    QWidget *dialog = opened("Effects", "Echo...");
    auto *presets = dialog->findChild<QPushButton *>(QString(), Qt::FindDirectChildrenOnly);
    for (auto *button : dialog->findChildren<QPushButton *>())
        if (button->menu())
            presets = button;
    auto *delay = dialog->findChild<QWidget *>("delay");
    type(delay, "77");
    choose(presets, "Save Preset...");
    type("Room", Qt::Key_Return);
    EXPECT_EQ(presets->text(), "Room");
    type(delay, "99", Qt::Key_Tab);
    EXPECT_EQ(presets->text(), "Not a Preset");
    choose(presets, "Room");
    click(dialogInFront(), "No"); // the preset stays as it is
    EXPECT_TRUE(comesTrue([&] { return presets->text() == "Room"; }));
    EXPECT_EQ(delay->property("value").toDouble(), 77);
    QTest::keyClick(dialog->focusWidget(), Qt::Key_Escape);
}
