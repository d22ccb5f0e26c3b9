#include "framework/effects/QMActionController.h"
#include "tests/app/roads/Roads.h"

#include <QPushButton>

/// Opens a sound whose samples are 8192 as 16-bit integers.
static std::shared_ptr<QMSoundDocument> openLoudSound() {
    const auto document = QMSoundDocument::documentFromTracks({trackOf(dataOf(std::vector(10, 0.25F)))});
    activate(*document->window());
    return document;
}

static int firstSample(const QMSoundDocument &document) {
    return integersOf(document.tracks()[0]->sound()->data())[0];
}

TEST_F(Roads, AmplifyByATypedNumber) {
    QMActionController::sharedInstance().clear();
    const auto sound = openLoudSound();
    opened("Effects", "Amplify...");
    type("-3,5", Qt::Key_Return);
    EXPECT_TRUE(comesTrue([&] { return firstSample(*sound) == 5475; })) << firstSample(*sound);
    ASSERT_TRUE(comesTrue([] { return !QMActionController::sharedInstance().actions().isEmpty(); }));
    choose(*sound->window(), "Tools", "Repeat Amplify by -3.5 dB");
    EXPECT_TRUE(comesTrue([&] { return firstSample(*sound) == 3659; })) << firstSample(*sound);
}

TEST_F(Roads, KeepAPresetAndComeBackToIt) {
    QWidget *dialog = opened("Effects", "Echo...");
    const auto buttons = dialog->findChildren<QPushButton *>();
    QPushButton *presets = *std::ranges::find_if(buttons, [](auto *button) { return button->menu(); });
    auto *delay = dialog->findChild<QWidget *>("delay");
    type(delay, "77");
    choose(presets, "Save Preset...");
    type("Room", Qt::Key_Return);
    EXPECT_EQ(presets->text(), "Room");
    type(delay, "99", Qt::Key_Tab);
    EXPECT_EQ(presets->text(), "Not a Preset");
    choose(presets, "Room");
    // The dialog asks whether to save the changes to the preset.
    click(dialogInFront(), "No");
    EXPECT_TRUE(comesTrue([&] { return presets->text() == "Room"; }));
    EXPECT_EQ(delay->property("value").toDouble(), 77);
    QTest::keyClick(dialog->focusWidget(), Qt::Key_Escape);
}

/// Returns the entries of a menu and its submenus that open a dialog.
static QList<QAction *> dialogsIn(QMenu &menu) {
    Q_EMIT menu.aboutToShow();
    QList<QAction *> entries;
    for (QAction *entry : menu.actions())
        if (entry->menu())
            entries += dialogsIn(*entry->menu());
        else if (entry->text().endsWith("...") && entry->isEnabled())
            entries += entry;
    return entries;
}

TEST_F(Roads, EachEffectCanBeSetAtOnceWithKeys) {
    const auto sound = openLoudSound();
    const auto menus = sound->window()->findChild<QMenuBar *>()->actions();
    const auto effects =
        std::ranges::find(menus, "Effects", [](const QAction *menu) { return menu->text().remove('&'); });
    ASSERT_NE(effects, menus.end());
    const QList<QAction *> entries = dialogsIn(*(*effects)->menu());
    EXPECT_GT(entries.size(), 15);
    for (QAction *entry : entries) {
        SCOPED_TRACE(entry->text().toStdString());
        entry->trigger();
        ASSERT_TRUE(comesTrue([] { return dialogInFront() != nullptr; }));
        const QWidget *focused = dialogInFront()->focusWidget();
        EXPECT_TRUE(focused && focused != dialogInFront() && focused->isVisible() && focused->isEnabled());
        dialogInFront()->close();
        EXPECT_TRUE(comesTrue([] { return !dialogInFront(); }));
    }
}
