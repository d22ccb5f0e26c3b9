#include "app/shell/QMPaletteDelegate.h"
#include "tests/app/roads/Roads.h"
#include "tests/support/OnScreen.h"

#include <QDialog>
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
    if (ranOnScreen("Roads.APalette*")) // elsewhere each window that opens has the focus
        return;
    choose(*_document->window(), "Tools", "Markers");
    QWidget *palette = openPalette();
    ASSERT_TRUE(palette);
    const auto other = QMSoundDocument::documentFromTracks({trackOf(steady(0, 10))});
    for (QWidget *front : {other->window(), _document->window(), other->window()}) {
        activate(*front);
        EXPECT_FALSE(comesTrue([&] { return QApplication::activeWindow() != front; }, 0.02));
        EXPECT_EQ(palette->windowHandle()->transientParent(), front->windowHandle());
    }
    other->close();
    activate(*_document->window());
    EXPECT_EQ(openPalette(), palette);
    choose(*_document->window(), "Tools", "Markers");
    EXPECT_FALSE(openPalette());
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
        QDialog panel(window), question(&panel);
        for (QDialog *dialog : {&panel, &question}) {
            dialog->open();
            ASSERT_TRUE(comesTrue([&] { return dialog->isActiveWindow(); }));
        }
        question.accept(); // both at once, as when a file is saved
        panel.accept();
        EXPECT_TRUE(comesTrue([&] { return window->isActiveWindow(); }));
        EXPECT_FALSE(comesTrue([&] { return !window->isActiveWindow(); }, 0.1));
    }
    palette->close();
}
