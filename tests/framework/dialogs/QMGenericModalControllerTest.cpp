#include "framework/dialogs/QMGenericModalController.h"

#include "tests/support/Hands.h"

#include <QPointer>
#include <QPushButton>
#include <QTimer>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

struct Window : QWidget {
    Window() : button("Count", this) {
        resize(300, 200);
        connect(&button, &QPushButton::clicked, this, [this] { ++clicks; });
        show();
        EXPECT_TRUE(QTest::qWaitForWindowExposed(this));
    }
    bool isHeldUp() {
        const int before = clicks;
        click(&button);
        return clicks == before;
    }
    QPushButton button;
    int clicks = 0;
};

} // namespace

TEST(QMGenericModalController, TellsHowItEndedAndHoldsUpItsWindowOnly) {
    const struct {
        const char *way;
        std::function<void(QWidget *)> end;
        int answer;
    } cases[] = {
        {"OK", [](QWidget *dialog) { click(dialog, "OK"); }, -1000},
        {"Return", [](QWidget *dialog) { QTest::keyClick(dialog, Qt::Key_Return); }, -1000},
        {"Cancel", [](QWidget *dialog) { click(dialog, "Cancel"); }, -1001},
        {"Escape", [](QWidget *dialog) { QTest::keyClick(dialog, Qt::Key_Escape); }, -1001},
        {"frame", [](QWidget *dialog) { dialog->close(); }, -1001},
    };
    Window window;
    Window other;
    for (const auto &[way, end, answer] : cases) {
        SCOPED_TRACE(way);
        std::vector<int> answers;
        QPointer<QMGenericModalController> dialog = new QMGenericModalController("EchoWindow");
        dialog->runModalWithParent(&window, [&](int answer) {
            answers.push_back(answer);
            EXPECT_EQ(dialog->wasOK(), answer == -1000);
        });
        EXPECT_TRUE(window.isHeldUp());
        EXPECT_FALSE(other.isHeldUp());
        end(dialog);
        EXPECT_THAT(answers, ElementsAre(answer));
        EXPECT_FALSE(window.isHeldUp());
        QCoreApplication::sendPostedEvents(dialog, QEvent::DeferredDelete);
        EXPECT_FALSE(dialog);
    }
}

TEST(QMGenericModalController, ClosingTheFrameIsNoOKAlsoWhenTheLastTimeWas) {
    QMGenericModalController dialog("EchoWindow");
    QTimer::singleShot(0, [&] { click(&dialog, "OK"); });
    EXPECT_TRUE(dialog.runModal());
    EXPECT_TRUE(dialog.wasOK());
    QTimer::singleShot(0, [&] {
        EXPECT_FALSE(dialog.wasOK());
        dialog.close();
    });
    EXPECT_FALSE(dialog.runModal());
    EXPECT_FALSE(dialog.wasOK());
}

TEST(QMGenericModalController, GoesWithItsWindow) {
    auto window = std::make_unique<Window>();
    const QPointer dialog = new QMGenericModalController("EchoWindow");
    dialog->runModalWithParent(window.get(), [](int) { ADD_FAILURE() << "nobody answered"; });
    window.reset();
    EXPECT_FALSE(dialog);
}
