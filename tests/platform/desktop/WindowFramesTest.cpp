#include "platform/desktop/WindowFrames.h"

#include "platform/system/UserDefaults.h"

#include <QScreen>
#include <QTest>
#include <QWidget>
#include <gtest/gtest.h>

using namespace platform;

namespace {

const QRect frame(120, 90, 300, 200);

void store(const QVariant &value) { UserDefaults::standard().setValue("frame", value); }
void store(const QRect &frame) { store(QVariantList{frame.x(), frame.y(), frame.width(), frame.height()}); }

TEST(WindowFrames, ComeBackWithTheNextWindow) {
    for (const bool closed : {true, false}) {
        const QString key = closed ? "closed" : "open to the end";
        auto window = std::make_unique<QWidget>();
        rememberFrame(window.get(), key);
        window->setGeometry(frame);
        window->show();
        if (closed)
            window->close();
        window.reset();

        QWidget next;
        rememberFrame(&next, key);
        EXPECT_EQ(next.geometry(), frame) << key.toStdString();
    }
}

TEST(WindowFrames, OfAWindowThatFillsTheScreenAreThoseBefore) {
    QWidget window, next;
    window.setGeometry(frame);
    window.showMaximized();
    ASSERT_TRUE(QTest::qWaitFor([&] { return window.geometry() != frame; }));
    saveFrame(window, "frame");
    EXPECT_TRUE(restoreFrame(next, "frame"));
    EXPECT_EQ(next.geometry(), frame);
}

TEST(WindowFrames, CanLeaveTheHeightAsItIs) {
    store(frame);
    QWidget window;
    window.resize(50, 60);
    EXPECT_TRUE(restoreFrame(window, "frame", Qt::Horizontal));
    EXPECT_EQ(window.geometry(), QRect(120, 90, 300, 60));
}

TEST(WindowFrames, FromScreensThatAreGoneComeInSight) {
    const QRect screen = QGuiApplication::primaryScreen()->availableGeometry();
    const QRect frames[] = {
        {5000, 100, 300, 200}, {-3000, -2000, 300, 200}, {700, 700, 300, 200}, {0, 0, 9000, 9000}};
    for (const QRect &stored : frames) {
        store(stored);
        QWidget window;
        EXPECT_TRUE(restoreFrame(window, "frame"));
        EXPECT_TRUE(screen.contains(window.geometry())) << stored.x() << " " << stored.y();
        EXPECT_GT(window.geometry().top(), screen.top()) << "its title bar needs room";
        EXPECT_EQ(window.width(), qMin(stored.width(), screen.width()));
    }
}

TEST(WindowFrames, OfNewWindowsAreSeenWhole) {
    placeNewWindows();
    const QRect room = QGuiApplication::primaryScreen()->availableGeometry().marginsRemoved(windowBorder());
    QWidget document, first, second, known;
    document.setGeometry(300, 100, 700, 600); // its middle is near the edge of the screen
    document.show();
    document.activateWindow();
    ASSERT_TRUE(QTest::qWaitFor([&] { return document.isActiveWindow(); }));
    for (QWidget *window : {&first, &second}) {
        window->resize(300, 200);
        window->show();
    }
    EXPECT_TRUE(room.contains(first.geometry())) << first.x() << " " << first.y();
    EXPECT_NE(first.pos(), second.pos());
    store(frame);
    rememberFrame(&known, "frame");
    known.show();
    EXPECT_EQ(known.geometry(), frame);
}

TEST(WindowFrames, AreMovedWithTheirBorderBeforeTheyAreSeen) {
    QWidget document, window;
    document.show();
    window.winId(); // from here on, Qt takes a position for that of the contents
    moveFrame(window, {100, 100});
    window.show();
    EXPECT_EQ(window.frameGeometry().topLeft(), QPoint(100, 100));
}

TEST(WindowFrames, OfWindowsThatComeBackAreSeen) {
    store(frame);
    QWidget first, second;
    for (QWidget *window : {&first, &second}) {
        rememberFrame(window, "frame");
        window->show();
    }
    EXPECT_EQ(first.geometry(), frame);
    EXPECT_GE((second.pos() - first.pos()).manhattanLength(), 40);
    EXPECT_EQ(second.size(), frame.size());

    first.close();
    first.move(5000, 100); // as if the screen of the window had been unplugged
    first.show();
    EXPECT_TRUE(QGuiApplication::primaryScreen()->availableGeometry().contains(first.frameGeometry()));
}

/// The stored frame doesn't include the border of the window.
TEST(WindowFrames, WithATitleBarAboveTheScreenComeInSight) {
    store({100, 0, 300, 200});
    QWidget window;
    EXPECT_TRUE(restoreFrame(window, "frame"));
    EXPECT_EQ(window.geometry(), QRect(100, windowBorder().top(), 300, 200));
}

TEST(WindowFrames, AreLeftAloneByDamagedSettings) {
    QWidget window;
    window.setGeometry(frame);
    for (const QVariant &damaged : {QVariant(), QVariant("here"), QVariant(QVariantList{1, 2}),
                                    QVariant(QVariantList{10, 10, 0, -5})}) {
        store(damaged);
        EXPECT_FALSE(restoreFrame(window, "frame"));
        EXPECT_EQ(window.geometry(), frame);
    }
}

} // namespace
