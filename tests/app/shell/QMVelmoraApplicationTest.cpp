#include "app/shell/QMVelmoraApplication.h"

#include <QMessageBox>
#include <QTimer>
#include <gtest/gtest.h>

TEST(QMVelmoraApplication, GoesOnAfterAnExceptionAndShowsIt) {
    QTimer::singleShot(0, qApp, [] { throw std::runtime_error("The disk has <b>gone</b>"); });
    QString shown;
    QTimer looking;
    QObject::connect(&looking, &QTimer::timeout, [&] {
        const auto *alert = qobject_cast<QMessageBox *>(QApplication::activeModalWidget());
        if (!alert)
            return;
        shown = alert->informativeText();
        EXPECT_EQ(alert->textFormat(), Qt::PlainText);
        QApplication::exit();
    });
    looking.start(1);
    QApplication::exec();
    EXPECT_EQ(shown, "The disk has <b>gone</b>");
}
