/*
 * Checks the alerts of QMErrorPresenter by playing the user. Without a window, showInfo returns
 * only when the alert is answered, so a User must exist beforehand: its timer fires while the
 * alert is open and acts on it. Sheets and presented errors let the test go on, so these tests
 * handle the alert directly. Answers are numbers that count up from 1000 in the order of the
 * buttons.
 */
#include "framework/services/QMErrorPresenter.h"

#include "platform/events/Threads.h"
#include "tests/support/ComesTrue.h"

#include <QApplication>
#include <QCheckBox>
#include <QLabel>
#include <QTimer>
#include <gmock/gmock.h>

using testing::ElementsAre;
using Answer = QMErrorPresenter::Answer;

namespace {

// Null if no modal widget is open or if it is not a message box.
QMessageBox *shownAlert() { return qobject_cast<QMessageBox *>(QApplication::activeModalWidget()); }

/// Calls a function for each alert that appears.
class User {
public:
    explicit User(const std::function<void(QMessageBox &)> &act) {
        QObject::connect(&_look, &QTimer::timeout, [this, act] {
            if (QMessageBox *alert = shownAlert()) {
                ++alerts;
                act(*alert);
            }
        });
        _look.start(1);
    }
    int alerts = 0;

private:
    QTimer _look;
};

void click(QMessageBox &alert, const QString &title) {
    // Button texts can contain an ampersand that marks the shortcut key, so it is removed before
    // comparing.
    for (QAbstractButton *button : alert.buttons())
        if (button->text().remove('&') == title)
            return button->click();
    ADD_FAILURE() << "no button " << title.toStdString();
    // Closes the alert even without a match, as the test would otherwise stay in it forever.
    alert.reject();
}

} // namespace

TEST(QMErrorPresenter, AnswersWithTheNumberOfTheButton) {
    const QMErrorPresenter::Info info{.message = "Save the changes?", .buttons = {"Yes", "No", "Cancel"}};
    const struct {
        const char *button;
        int answer;
    } cases[] = {{"Yes", 1000}, {"No", 1001}, {"Cancel", 1002}};
    for (const auto &[button, answer] : cases) {
        // Lives for one round only, so no earlier User clicks its own button in the next alert.
        const User user([&](QMessageBox &alert) { click(alert, button); });
        EXPECT_EQ(QMErrorPresenter::showInfo(info), answer);
    }
}

TEST(QMErrorPresenter, TextIsNeverMarkup) {
    const User user([](QMessageBox &alert) {
        // By default Qt guesses the format from the text and would show these strings as rich
        // text.
        for (const QLabel *label : alert.findChildren<QLabel *>())
            EXPECT_EQ(label->textFormat(), Qt::PlainText) << label->text().toStdString();
        alert.close();
    });
    QMErrorPresenter::showInfo(
        {.message = "<b>loud</b>.wav", .description = "<img src='http://example.com'>"});
}

TEST(QMErrorPresenter, LongNamesFitIntoTheLines) {
    const User user([](QMessageBox &alert) {
        // This is the name Qt gives to the label for the informative text. The file name in it has
        // 124 characters and no space to break at.
        const auto *label = alert.findChild<QLabel *>("qt_msgbox_informativelabel");
        EXPECT_LE(label->minimumSizeHint().width(), label->width()); // that of the longest word
        alert.close();
    });
    QMErrorPresenter::showInfo({.message = "It can't be read.", .description = QString(120, 'a') + ".wav"});
}

TEST(QMErrorPresenter, ClosingMeansTheLastButtonOrTheOneNamed) {
    const User user([](QMessageBox &alert) { alert.close(); });
    QMErrorPresenter::Info info{.message = "Quit while recording?"};
    EXPECT_EQ(QMErrorPresenter::showInfo(info), QMErrorPresenter::First);
    info.buttons = QStringList{"No", "Yes"};
    EXPECT_EQ(QMErrorPresenter::showInfo(info), QMErrorPresenter::Second);
    // Naming a button overrides the rule of the last one: closing now gives First, although there
    // are two buttons.
    info.escape = QMErrorPresenter::First;
    EXPECT_EQ(QMErrorPresenter::showInfo(info), QMErrorPresenter::First);
}

TEST(QMErrorPresenter, OnlyAYesIsRemembered) {
    const auto ask = [] { return QMErrorPresenter::doContinue("Overwrite?", {}, "QMDontAskOverwrite"); };
    const auto answerForGood = [](const QString &title) {
        // The title is captured by value because the returned function is called after this one
        // has ended.
        return [title](QMessageBox &alert) {
            alert.checkBox()->setChecked(true);
            click(alert, title);
        };
    };
    {
        // The refusal goes first, since a remembered yes would keep further alerts from appearing.
        // Two alerts show that the ticked box had no effect on a no.
        const User user(answerForGood("No"));
        EXPECT_FALSE(ask());
        EXPECT_FALSE(ask());
        EXPECT_EQ(user.alerts, 2);
    }
    const User user(answerForGood("Yes"));
    EXPECT_TRUE(ask());
    // Answered from memory, so the count of alerts stays at one.
    EXPECT_TRUE(ask());
    EXPECT_EQ(user.alerts, 1);
}

TEST(QMErrorPresenter, AWorkerGetsItsAnswerFromTheMainThread) {
    const User user([](QMessageBox &alert) { click(alert, "Yes"); });
    std::atomic<bool> answer = false;
    platform::async([&] { answer = QMErrorPresenter::doContinue("Go on?", {}); });
    // The alert and the timer of the User need the main thread, so this wait has to keep handling
    // events.
    EXPECT_TRUE(comesTrue([&] { return answer.load(); }));
}

TEST(QMErrorPresenter, ASheetAnswersOnceAlsoWhenItsWindowGoes) {
    std::vector<int> answers;
    const auto ask = [&](QWidget *window) {
        QMErrorPresenter::showInfo({.message = "Replace?", .buttons = {"Replace", "Cancel"}}, window,
                                   [&](Answer answer) { answers.push_back(answer); });
    };
    auto window = std::make_unique<QWidget>();
    window->show();
    ask(window.get());
    ASSERT_TRUE(shownAlert());
    EXPECT_EQ(shownAlert()->parentWidget(), window.get());
    click(*shownAlert(), "Replace");
    EXPECT_TRUE(comesTrue([&] { return answers.size() == 1; }));

    ask(window.get());
    // Destroys the window under its open sheet. The callback still has to come, with the last
    // button as the answer: 1001 for Cancel.
    window.reset();
    EXPECT_TRUE(comesTrue([&] { return answers.size() == 2; }));
    EXPECT_THAT(answers, ElementsAre(1000, 1001));
}

TEST(QMErrorPresenter, ShowsAnErrorOnceAndACancelledOneNever) {
    QMErrorPresenter::presentError(platform::Error::cancelled());
    EXPECT_FALSE(shownAlert());
    // The same error comes three times while its alert is open. After the one alert is closed, no
    // other may follow.
    for (int time = 0; time < 3; ++time)
        QMErrorPresenter::presentError({"QMVelmoraError", 28, "Disk full."});
    ASSERT_TRUE(shownAlert());
    EXPECT_EQ(shownAlert()->text(), "Disk full.");
    shownAlert()->close();
    EXPECT_FALSE(shownAlert());
}
