#include "platform/events/Undo.h"

#include <QCoreApplication>
#include <QEventLoop>
#include <QMouseEvent>
#include <QTimer>
#include <QWidget>
#include <QWindow>
#include <gtest/gtest.h>
#include <map>
#include <random>

using platform::Undo;

namespace {

/// A model whose changes can be undone.
struct Text {
    void set(const QString &next) {
        undo.add([this, old = text] { set(old); });
        text = next;
    }
    void append(const QString &more) { set(text + more); }

    Undo undo;
    QString text;
};

/// A view that changes the text with each event of the mouse and keyboard.
class View : public QWidget {
public:
    View() {
        setMouseTracking(true);
        resize(100, 100);
        show();
    }
    void mouseMoveEvent(QMouseEvent *) override { model.append("m"); }
    void mouseReleaseEvent(QMouseEvent *) override { model.append("r"); }
    void keyPressEvent(QKeyEvent *) override { model.append("k"); }

    /// Sends an event to the window, as the desktop does, and then runs the event loop once.
    void send(QEvent::Type type, Qt::MouseButtons buttons = Qt::LeftButton) {
        const Qt::MouseButton button = type == QEvent::MouseMove ? Qt::NoButton : Qt::LeftButton;
        QMouseEvent event(type, QPointF(5, 5), QPointF(5, 5), button, buttons, Qt::NoModifier);
        QCoreApplication::sendEvent(windowHandle(), &event);
        goRound();
    }
    void sendKey() {
        QKeyEvent event(QEvent::KeyPress, Qt::Key_Right, Qt::NoModifier);
        QCoreApplication::sendEvent(windowHandle(), &event);
    }
    static void goRound() {
        QEventLoop loop;
        QTimer::singleShot(0, &loop, &QEventLoop::quit);
        loop.exec();
    }

    Text model;
};

} // namespace

TEST(Undo, TheChangesOfAnEventAreOneStep) {
    Text model;
    model.append("a");
    model.append("b");
    View::goRound();
    model.append("c");
    EXPECT_TRUE(model.undo.undo());
    EXPECT_EQ(model.text, "ab");
    EXPECT_TRUE(model.undo.undo());
    EXPECT_EQ(model.text, "");
    EXPECT_FALSE(model.undo.canUndo());
    EXPECT_FALSE(model.undo.undo());
    EXPECT_TRUE(model.undo.redo());
    EXPECT_EQ(model.text, "ab");
    model.append("d");
    EXPECT_FALSE(model.undo.redo()) << "another change takes its place";
    EXPECT_EQ(model.text, "abd");
}

TEST(Undo, GroupsAreOneStepWhateverTheyHold) {
    Text model;
    model.undo.beginGroup();
    model.append("a");
    View::goRound();
    model.undo.beginGroup();
    model.append("b");
    model.undo.endGroup();
    EXPECT_FALSE(model.undo.canUndo());
    EXPECT_FALSE(model.undo.undo()) << "a group is open";
    model.undo.endGroup();

    model.undo.beginGroup();
    model.undo.endGroup(); // an empty group is no step

    model.undo.beginGroup();
    model.append("c");
    model.undo.breakGroup();
    model.append("d");
    model.undo.endGroup();

    for (const char *text : {"abc", "ab", ""}) {
        EXPECT_TRUE(model.undo.undo());
        EXPECT_EQ(model.text, text);
    }
    EXPECT_FALSE(model.undo.canUndo());
}

TEST(Undo, ADragIsOneStep) {
    View view;
    view.send(QEvent::MouseButtonPress);
    for (int move = 0; move < 18; ++move)
        view.send(QEvent::MouseMove);
    view.send(QEvent::MouseButtonRelease, Qt::NoButton);
    view.sendKey();
    view.sendKey(); // the event loop doesn't run between the two keys
    for (const QString &text : {QString(18, 'm') + "rk", QString(18, 'm') + "r", QString()}) {
        EXPECT_TRUE(view.model.undo.undo());
        EXPECT_EQ(view.model.text, text);
    }
}

TEST(Undo, ALostReleaseJoinsNoLaterStep) {
    View view;
    const auto dragWithoutRelease = [&view] {
        view.send(QEvent::MouseButtonPress);
        view.send(QEvent::MouseMove);
    };
    dragWithoutRelease();
    dragWithoutRelease();
    // A dialog opens and gets the release. Later keys are events of their own.
    QEvent blocked(QEvent::WindowBlocked);
    QCoreApplication::sendEvent(view.windowHandle(), &blocked);
    view.sendKey();
    view.sendKey();
    for (const char *text : {"mmk", "mm", "m", ""}) {
        EXPECT_TRUE(view.model.undo.undo());
        EXPECT_EQ(view.model.text, text);
    }
}

TEST(Undo, StepsKeepTheirNames) {
    Text model;
    model.append("a");
    model.undo.setName("Type");
    model.undo.breakGroup();
    model.undo.add([&] {
        model.undo.setName("Ignored while undoing");
        model.append("c");
    });
    model.undo.setName("Cut");
    EXPECT_EQ(model.undo.undoName(), "Cut");
    model.undo.undo();
    EXPECT_EQ(model.undo.undoName(), "Type");
    EXPECT_EQ(model.undo.redoName(), "Cut");
    model.undo.redo();
    EXPECT_EQ(model.undo.undoName(), "Cut");
}

TEST(Undo, LevelsRegistrationAndClearing) {
    Text model;
    model.undo.setLevels(2);
    for (const char *letter : {"a", "b", "c"}) {
        model.append(letter);
        model.undo.breakGroup();
    }
    EXPECT_TRUE(model.undo.undo());
    EXPECT_TRUE(model.undo.undo());
    EXPECT_FALSE(model.undo.undo()) << "the oldest went";
    EXPECT_EQ(model.text, "a");

    const qint64 state = model.undo.state();
    model.undo.clear();
    EXPECT_EQ(model.undo.state(), state);
    EXPECT_FALSE(model.undo.canRedo());
    model.undo.setEnabled(false);
    model.append("d");
    EXPECT_FALSE(model.undo.canUndo());
}

TEST(Undo, AStepThatFailsHalfWayChangesNothing) {
    Text model;
    bool full = true;
    model.append("a");
    model.undo.add([&] {
        if (full)
            throw std::runtime_error("full");
        model.undo.add([] {});
    });
    model.append("b");
    model.append("c");
    const qint64 state = model.undo.state();
    EXPECT_THROW(model.undo.undo(), std::runtime_error);
    EXPECT_EQ(model.text, "abc");
    EXPECT_EQ(model.undo.state(), state);
    EXPECT_FALSE(model.undo.canRedo());
    full = false;
    EXPECT_TRUE(model.undo.undo());
    EXPECT_EQ(model.text, "");
    EXPECT_TRUE(model.undo.redo());
    EXPECT_EQ(model.text, "abc");
}

TEST(Undo, ForgetsStepsThatNoLongerFit) {
    Text model;
    model.undo.add([] { throw std::runtime_error("full"); });
    model.undo.add([&] { model.undo.add([] { throw std::runtime_error("can't be brought back either"); }); });
    const qint64 state = model.undo.state();
    EXPECT_THROW(model.undo.undo(), std::runtime_error);
    EXPECT_FALSE(model.undo.canUndo());
    EXPECT_NE(model.undo.state(), state);
}

/// After random steps, undos and redos, each state number stands for the same text as before.
TEST(Undo, RandomStepsLeadBack) {
    Text model;
    std::mt19937 random(1);
    std::map<qint64, QString> states{{model.undo.state(), model.text}};
    const auto check = [&] {
        ASSERT_EQ(states.try_emplace(model.undo.state(), model.text).first->second, model.text);
    };
    for (int step = 0; step < 2000; ++step) {
        switch (random() % 4) {
        case 0:
            model.undo.undo();
            break;
        case 1:
            model.undo.redo();
            break;
        default:
            model.undo.beginGroup();
            for (int changes = random() % 4; changes > 0; --changes)
                model.set(model.text.mid(random() % 3) + QChar('a' + int(random() % 26)));
            model.undo.endGroup();
        }
        check();
    }
    while (model.undo.redo())
        check();
    const QString last = model.text;
    for (int round = 0; round < 3; ++round) {
        while (model.undo.undo())
            check();
        EXPECT_EQ(model.text, "");
        while (model.undo.redo())
            check();
        EXPECT_EQ(model.text, last);
    }
}
