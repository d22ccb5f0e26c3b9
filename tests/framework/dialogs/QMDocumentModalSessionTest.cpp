#include "framework/dialogs/QMDocumentModalSession.h"

#include "tests/support/Hands.h"

#include <QMainWindow>
#include <QPushButton>
#include <QScrollArea>
#include <QShortcut>
#include <QWheelEvent>

namespace {

/// Counts the events that reach it.
struct View : QWidget {
    View() { setFocusPolicy(Qt::StrongFocus); }
    bool event(QEvent *event) override {
        keys += event->type() == QEvent::KeyPress;
        clicks += event->type() == QEvent::MouseButtonPress;
        return QWidget::event(event);
    }
    void wheelEvent(QWheelEvent *) override { wheels++; }
    int keys = 0, clicks = 0, wheels = 0;
};

} // namespace

TEST(QMDocumentModalSession, BlocksItsWindowWhichStillScrolls) {
    QMainWindow window;
    auto *view = new View;
    auto *inner = new QScrollArea(view); // has nothing to scroll
    inner->setGeometry(0, 0, 600, 400);
    window.setCentralWidget(view);
    window.resize(600, 400);
    QShortcut space(Qt::Key_Space, &window);
    int spaces = 0, presses = 0;
    QObject::connect(&space, &QShortcut::activated, [&] { spaces++; });
    activate(window);
    view->setFocus();

    auto *panel = new QPushButton("Panel");
    QObject::connect(panel, &QPushButton::clicked, [&] { presses++; });
    auto *session = new QMDocumentModalSession(window, panel);
    ASSERT_TRUE(comesTrue([&] { return !panel->graphicsEffect(); }));
    view->setFocus();
    QTest::keyClick(window.windowHandle(), Qt::Key_Space);
    QTest::keyClick(window.windowHandle(), Qt::Key_A);
    click(view);
    const QPoint place(300, 300);
    const QPointF onScreen = window.mapToGlobal(place);
    QWheelEvent wheel(place, onScreen, {}, {0, 120}, {}, {}, Qt::NoScrollPhase, false);
    QCoreApplication::sendEvent(window.childAt(place), &wheel);
    EXPECT_EQ(presses, 1);
    EXPECT_EQ(spaces, 0);
    EXPECT_EQ(view->keys, 0);
    EXPECT_EQ(view->clicks, 0);
    EXPECT_EQ(view->wheels, 1);

    session->finish();
    QTest::keyClick(window.windowHandle(), Qt::Key_Space);
    click(view);
    EXPECT_EQ(spaces, 1);
    EXPECT_EQ(view->clicks, 1);
}
