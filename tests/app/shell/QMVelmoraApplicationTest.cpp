#include "app/shell/QMVelmoraApplication.h"

#include "framework/services/QMTaskController.h"
#include "platform/events/Threads.h"

#include <QMessageBox>
#include <QTimer>
#include <algorithm>
#include <gtest/gtest.h>

/// Runs the application until it shows an alert, and answers what it says.
static QString shownAlert() {
    QString shown;
    QTimer looking;
    QObject::connect(&looking, &QTimer::timeout, [&] {
        auto *alert = qobject_cast<QMessageBox *>(QApplication::activeModalWidget());
        if (!alert)
            return;
        shown = alert->informativeText();
        EXPECT_EQ(alert->textFormat(), Qt::PlainText);
        alert->close();
        QApplication::exit();
    });
    looking.start(1);
    QApplication::exec();
    return shown;
}

TEST(QMVelmoraApplication, GoesOnAfterAnExceptionAndShowsIt) {
    QTimer::singleShot(0, qApp, [] { throw std::runtime_error("The disk has <b>gone</b>"); });
    EXPECT_EQ(shownAlert(), "The disk has <b>gone</b>");
    platform::async([] { throw std::runtime_error("The disk is full"); });
    EXPECT_EQ(shownAlert(), "The disk is full");
}

TEST(QMVelmoraApplication, ShowsItsTasks) {
    const auto task = QMTaskController::taskWithName("Save");
    task->startIndeterminate();
    const QWidgetList windows = QApplication::topLevelWidgets();
    EXPECT_TRUE(std::ranges::any_of(windows, &QWidget::isVisible));
    task->stopTask();
}
