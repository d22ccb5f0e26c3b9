#include "app/recording/planned/QMRecordingScheduler.h"
#include "tests/app/roads/Roads.h"

#include <QLineEdit>
#include <QListWidget>

TEST_F(Roads, PlanARecording) {
    QMRecordingScheduler &scheduler = QMRecordingScheduler::sharedInstance();
    scheduler.setSchedule({});
    QWidget *window = opened("Tools", "Scheduler...");
    click(window, "Add...");
    ASSERT_TRUE(comesTrue([] { return dialogInFront() != nullptr; }));
    type(dialogInFront()->findChild<QLineEdit *>("fileName"), "Concert");
    click(dialogInFront(), "OK");

    auto *list = window->findChild<QListWidget *>();
    ASSERT_TRUE(comesTrue([&] { return list->count() == 1; }));
    EXPECT_EQ(scheduler.schedule().front()["fileName"], "Concert");
    EXPECT_GT(QMRecordingScheduler::nextDateForSchedule(scheduler.schedule().front()),
              QDateTime::currentDateTime());

    activate(*window);
    QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, list->visualItemRect(list->item(0)).center());
    QTest::keyClick(list, Qt::Key_Return);
    ASSERT_TRUE(comesTrue([] { return dialogInFront() != nullptr; }));
    type(dialogInFront()->findChild<QLineEdit *>("fileName"), "Matinee", Qt::Key_Return);
    ASSERT_TRUE(comesTrue([&] { return scheduler.schedule().front()["fileName"] == "Matinee"; }));

    activate(*window);
    QTest::mouseClick(list->viewport(), Qt::LeftButton, {}, list->visualItemRect(list->item(0)).center());
    QTest::keyClick(list, Qt::Key_Delete);
    EXPECT_TRUE(comesTrue([&] { return list->count() == 0; }));
    window->close();
}
