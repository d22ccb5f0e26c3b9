#pragma once

#include "tests/support/ComesTrue.h"

#include <QAbstractButton>
#include <QApplication>
#include <QMessageBox>
#include <gtest/gtest.h>

/// Returns the visible button of an alert with this title, or nullptr.
inline QAbstractButton *buttonOfAlert(const QString &title) {
    for (QWidget *widget : QApplication::topLevelWidgets())
        if (const auto *alert = qobject_cast<QMessageBox *>(widget); alert && alert->isVisible())
            for (QAbstractButton *button : alert->buttons())
                if (button->text().remove('&') == title)
                    return button;
    return nullptr;
}

/// Waits for an alert with this button and presses it. Returns the message of the alert. Other alerts may be
/// open, since recordings that an earlier test lost are reported a second later.
inline QString answer(const QString &title) {
    QAbstractButton *button = nullptr;
    EXPECT_TRUE(comesTrue([&] { return button = buttonOfAlert(title); })) << title.toStdString();
    if (!button)
        return {};
    const QString message = qobject_cast<QMessageBox *>(button->window())->text();
    button->click();
    // Deleting the alert gives the answer.
    QCoreApplication::sendPostedEvents(nullptr, QEvent::DeferredDelete);
    return message;
}
