#include "app/document/QMDocumentPlayback.h"
#include "app/shell/OpenBehind.h"
#include "app/shell/QMPaletteDelegate.h"
#include "tests/app/roads/Roads.h"
#include "tests/support/OnScreen.h"

#include <QCheckBox>
#include <QMessageBox>
#include <QScreen>
#include <QWindow>
#include <algorithm>

static QWidget *openPalette() {
    const QWidgetList windows = QApplication::topLevelWidgets();
    const auto palette = std::ranges::find_if(windows, [](const QWidget *window) {
        return window->isVisible() && dynamic_cast<const QMPaletteDelegate *>(window);
    });
    return palette == windows.end() ? nullptr : *palette;
}

TEST_F(Roads, APaletteStaysAboveTheDocumentInFrontAndLeavesItTheFocus) {
    // Only a real screen lets a window open without the focus.
    if (ranOnScreen("Roads.APalette*"))
        return;
    choose(*_document->window(), "Tools", "Markers");
    QWidget *palette = openPalette();
    ASSERT_TRUE(palette);
    const auto other = QMSoundDocument::documentFromTracks({trackOf(steady(0, 10))});
    for (QWidget *front : {other->window(), _document->window(), other->window()}) {
        activate(*front);
        EXPECT_FALSE(comesTrue([&] { return QApplication::activeWindow() != front; }, 0.02));
        EXPECT_EQ(palette->windowHandle()->transientParent(), front->windowHandle());
        activate(*palette);
    }
    other->close();
    activate(*_document->window());
    EXPECT_EQ(openPalette(), palette);
    choose(*_document->window(), "Tools", "Markers");
    EXPECT_FALSE(openPalette());
}

TEST_F(Roads, AWindowAndAPaletteOpenWithTheirBordersOnTheScreen) {
    QWidget *document = _document->window();
    // Windows over the middle of this one would begin above the screen.
    document->setGeometry(0, 30, 600, 300);
    const auto isInSight = [](const QWidget *window) {
        return window->windowHandle()->frameMargins().top() > 0 &&
               window->screen()->availableGeometry().contains(window->frameGeometry());
    };
    QWidget *waterfall = opened("Analysis", "Waterfall");
    EXPECT_TRUE(comesTrue([&] { return isInSight(waterfall); }));
    waterfall->close();
    activate(*document);
    choose(*document, "Tools", "Markers");
    QWidget *palette = openPalette();
    ASSERT_TRUE(palette);
    EXPECT_TRUE(comesTrue([&] { return isInSight(palette); }));
    palette->close();
}

TEST_F(Roads, ADialogGivesTheFocusBackToItsDocument) {
    if (ranOnScreen("Roads.ADialog*"))
        return;
    choose(*_document->window(), "Tools", "Markers");
    QWidget *palette = openPalette();
    ASSERT_TRUE(palette);
    const auto other = QMSoundDocument::documentFromTracks({trackOf(steady(0, 10))});
    for (QWidget *window : {_document->window(), other->window(), _document->window(), other->window()}) {
        activate(*window);
        QDialog panel(window);
        QMessageBox question(&panel);
        // Makes the question a sheet, like all alerts of a window.
        question.setWindowModality(Qt::WindowModal);
        for (QDialog *dialog : {&panel, static_cast<QDialog *>(&question)}) {
            dialog->open();
            ASSERT_TRUE(comesTrue([&] { return QApplication::activeWindow() == dialog; }));
        }
        // Both close at once, as after saving a file.
        question.accept();
        panel.accept();
        EXPECT_TRUE(comesTrue([&] { return QApplication::activeWindow() == window; }));
        EXPECT_FALSE(comesTrue([&] { return QApplication::activeWindow() != window; }, 0.1));
    }
    palette->close();
}

/// Only a window manager passes on the focus of a closed window, so tests/real-desktops runs this test.
TEST_F(Roads, AClosedWindowLeavesTheKeysToOneThatIsSeen) {
    if (QGuiApplication::platformName() == "offscreen")
        return;
    _document->window()->setWindowState(Qt::WindowMaximized); // and so are those that open later
    const auto closed = QMSoundDocument::documentFromTracks({trackOf(steady(0, 10))});
    ASSERT_TRUE(comesTrue([&] { return closed->window()->isActiveWindow(); }));
    {
        const OpenBehind behind;
        QMSoundDocument::documentFromTracks({trackOf(steady(0, 10))});
    }
    EXPECT_FALSE(comesTrue([&] { return !closed->window()->isActiveWindow(); }, 0.3));
    closed->close();
    EXPECT_TRUE(comesTrue([&] { return _document->window()->isActiveWindow(); }, 3));
    EXPECT_FALSE(comesTrue([&] { return !_document->window()->isActiveWindow(); }, 0.3));
}

TEST_F(Roads, InAPaletteTheSpaceBarPlaysTheSoundInFrontAndPressesNothingThere) {
    if (ranOnScreen("Roads.InAPalette*"))
        return;
    QWidget tool;
    QCheckBox elsewhere(&tool);
    choose(*_document->window(), "Tools", "Markers");
    QWidget *palette = openPalette();
    ASSERT_TRUE(palette);
    const auto buttons = _document->window()->findChildren<QAbstractButton *>();
    const auto mute = std::ranges::find(buttons, "Mute", &QWidget::accessibleName);
    ASSERT_NE(mute, buttons.end());
    QAbstractButton *button = *mute;
    button->setFocus();
    activate(*palette);
    QTest::keyClick(palette->windowHandle(), Qt::Key_Space);
    EXPECT_TRUE(_document->playback().isPlaying());
    QTest::keyClick(palette->windowHandle(), Qt::Key_Space);
    EXPECT_FALSE(_document->playback().isPlaying());
    QTest::keyClick(palette->windowHandle(), Qt::Key_Return);
    EXPECT_FALSE(button->isChecked());

    activate(tool);
    elsewhere.setFocus();
    activate(*palette);
    QTest::keyClick(palette->windowHandle(), Qt::Key_Space);
    EXPECT_FALSE(elsewhere.isChecked());
    EXPECT_FALSE(_document->playback().isPlaying()) << "it isn't in front";

    activate(*_document->window());
    activate(*palette);
    QTest::keyClick(palette->windowHandle(), Qt::Key_O, Qt::AltModifier);
    choose("Markers");
    EXPECT_FALSE(palette->isVisible());
    choose(*_document->window(), "Tools", "Markers");
    activate(*palette);
    QTest::keyClick(palette->windowHandle(), Qt::Key_W, Qt::ControlModifier);
    EXPECT_FALSE(palette->isVisible());
    EXPECT_TRUE(_document->window()->isVisible());
}
