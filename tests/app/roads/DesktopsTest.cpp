#include "framework/model/QMSound.h"
#include "tests/app/roads/Roads.h"

#include <QProcess>
#include <QWindow>

/// Works the mouse and the keyboard from outside, so that the desktop decides which window hears of it, and
/// when. HAND leads to the screen on which the desktop stands.
static void byHand(const QString &action) {
    QProcess hand;
    hand.startCommand(qEnvironmentVariable("HAND") + " xdotool " + action);
    EXPECT_TRUE(comesTrue([&] { return hand.state() == QProcess::NotRunning; }));
    EXPECT_EQ(hand.exitCode(), 0) << hand.readAllStandardError().toStdString();
}

static void clickByHand(const QWidget &widget, const QRect &part) {
    const QPoint place = widget.mapToGlobal(part.center());
    byHand(QString("mousemove %1 %2 sleep 0.1 click 1").arg(place.x()).arg(place.y()));
}

/// Clicks an entry of a menu or a menu bar.
template <class Menu> static void clickByHand(const Menu &menu, const QString &title) {
    if (QAction *entry = entryOf(menu, title))
        clickByHand(menu, menu.actionGeometry(entry));
}

static QMenu *openedByHand(const QWidget &window, const QString &title) {
    clickByHand(*window.findChild<QMenuBar *>(), title);
    EXPECT_TRUE(comesTrue([] { return QApplication::activePopupWidget(); }));
    return qobject_cast<QMenu *>(QApplication::activePopupWidget());
}

/// Inside Wayland, a click may reach a window before the focus does, so tests/real-desktops runs this test.
TEST_F(Roads, ACommandIsForTheDocumentThatWasClicked) {
    if (QGuiApplication::platformName() == "offscreen")
        return;
    const auto other = QMSoundDocument::documentFromTracks({trackOf(steady(0, 10))});
    QWidget *left = _document->window(), *right = other->window();
    left->setGeometry(0, 40, 780, 600);
    right->setGeometry(800, 40, 780, 600);
    for (const QWidget *window : {left, right})
        ASSERT_TRUE(comesTrue([&] { return window->windowHandle()->frameMargins().top() > 0; }));

    /// Returns the window in which a sound has been selected since the last call.
    const auto selected = [&] {
        QWidget *window = nullptr;
        EXPECT_TRUE(comesTrue([&] {
            for (const auto &document : {_document, other})
                if (QMSound &sound = *document->tracks()[0]->sound(); !sound.selection().isEmpty()) {
                    sound.setSelection({});
                    window = document->window();
                }
            return window;
        }));
        return window;
    };
    for (int i = 0; i < 8; ++i) {
        QWidget *front = i % 2 ? left : right, *behind = i % 2 ? right : left;
        activate(*front);
        QMenu *menu = openedByHand(*behind, "Edit");
        ASSERT_TRUE(menu);
        clickByHand(*menu, "Select All");
        EXPECT_EQ(selected(), behind);

        openedByHand(*behind, "Edit");
        clickByHand(*front, front->rect()); // only closes the menu on some desktops
        EXPECT_TRUE(comesTrue([] { return !QApplication::activePopupWidget(); }));
        byHand("key ctrl+a");
        EXPECT_EQ(selected(), front->windowHandle() == QGuiApplication::focusWindow() ? front : behind);
    }
}
