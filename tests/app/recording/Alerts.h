#pragma once

#include "tests/support/ComesTrue.h"

#include <QAbstractButton>
#include <QApplication>
#include <QMessageBox>
#include <gtest/gtest.h>

/// Presses a button of the alert that is shown. Answers what that said.
inline QString answer(const QString &button) {
    QMessageBox *alert = nullptr;
    EXPECT_TRUE(comesTrue([&] {
        for (QWidget *widget : QApplication::topLevelWidgets())
            if (auto *box = qobject_cast<QMessageBox *>(widget); box && box->isVisible())
                alert = box;
        return alert;
    }));
    if (!alert)
        return {};
    const QString text = alert->text();
    for (QAbstractButton *each : alert->buttons())
        if (QString(each->text()).remove('&') == button) {
            each->click();
            QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete); // which is the answer
            return text;
        }
    ADD_FAILURE() << "no such button: " << button.toStdString();
    return text;
}
