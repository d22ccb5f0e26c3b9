#include "platform/system/UserDefaults.h"
#include "tests/app/roads/Roads.h"

#include <QAbstractItemView>
#include <QComboBox>
#include <QLabel>

TEST_F(Roads, ChangeWhatThePreferencesHoldInEachPane) {
    const auto stored = [](const QString &key) { return platform::UserDefaults::standard().value(key); };
    QWidget *window = opened("Edit", "Preferences...");
    click(window, "Sound");
    click(window, "Temp Files");
    click(window, "Leave out network volumes");
    click(window, "Units");
    type(window->findChild<QWidget *>("tempo"), "97,5", Qt::Key_Tab);
    EXPECT_EQ(stored("QMDefaultRythm").toDouble(), 97.5);
    click(window, "Colors");
    click(window, "Dark");
    EXPECT_TRUE(stored("QMEditDark").toBool());
    click(window, "Light");
    click(window, "Advanced");
    auto *settings = window->findChild<QAbstractItemView *>("settings");
    EXPECT_GT(settings->model()->rowCount(), 0);
    click(window, "Updates");
    EXPECT_TRUE(window->findChild<QWidget *>("checkNow")->isVisible());
    click(window, "General");
    type(window->findChild<QComboBox *>("QMDefaultRate"), "96,000", Qt::Key_Tab);
    QTest::keyClick(window->focusWidget(), Qt::Key_Escape);
    activate(*_document->window());
    choose(*_document->window(), "File", "New");
    ASSERT_EQ(Documents::shared().all().size(), 2U);
    const auto made = std::dynamic_pointer_cast<QMSoundDocument>(Documents::shared().all().back());
    EXPECT_EQ(made->rate(), 96000);
}
