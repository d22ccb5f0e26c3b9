#include "platform/desktop/DefaultsSettings.h"
#include "platform/desktop/Binder.h"

#include <QCheckBox>
#include <QTest>
#include <gtest/gtest.h>

using namespace platform;

TEST(DefaultsSettings, ShowChangesFromElsewhereAndStoreThoseOfTheUser) {
    UserDefaults::standard().registerDefaults({{"QMSmartEdit", false}});
    QWidget form;
    auto *box = new QCheckBox(&form);
    box->setProperty("settingsKey", "QMSmartEdit");
    new Binder(&form, new DefaultsSettings(&form));
    EXPECT_FALSE(box->isChecked());

    UserDefaults::standard().registerDefaults({{"QMSmartEdit", true}});
    EXPECT_TRUE(box->isChecked());
    QTest::mouseClick(box, Qt::LeftButton, {}, QPoint(8, 8));
    EXPECT_FALSE(UserDefaults::standard().boolean("QMSmartEdit", true));
    UserDefaults::standard().setValue("QMSmartEdit", {});
    EXPECT_TRUE(box->isChecked());
}
