#pragma once

#include "app/document/QMSoundDocument.h"
#include "app/shell/Documents.h"
#include "app/shell/Plugs.h"
#include "tests/app/batch/Files.h"
#include "tests/support/FakeDevices.h"
#include "tests/support/Hands.h"

#include <QTabBar>

/// The whole editor, with a document in front. Each test does one job as a person does it: from the menu to
/// the result, with mouse and keys alone.
class Roads : public FilesTest {
protected:
    static void SetUpTestSuite() {
        static const bool loaded = (sharedDevices(), loadPlugs(), true);
        (void)loaded;
    }
    Roads() { activate(*_document->window()); }
    ~Roads() override {
        for (const auto &document : std::vector(Documents::shared().all()))
            document->close();
    }

    /// Chooses an entry of the menu bar in front and returns the window that it opens.
    static QWidget *opened(const QString &menu, const QString &entry) {
        QWidget *before = QApplication::activeWindow();
        choose(*before, menu, entry);
        EXPECT_TRUE(comesTrue(
            [&] { return QApplication::activeWindow() && QApplication::activeWindow() != before; }));
        return QApplication::activeWindow();
    }

    static void choosePage(QWidget *window, const QString &title) {
        auto *bar = window->findChild<QTabBar *>();
        ASSERT_TRUE(bar);
        for (int page = 0; page < bar->count(); ++page)
            if (bar->tabText(page).remove('&') == title)
                return QTest::mouseClick(bar, Qt::LeftButton, {}, bar->tabRect(page).center());
        ADD_FAILURE() << "There is no page " << title.toStdString();
    }

    /// Returns the devices of all tests. They are never deleted, since a closing window may use them a moment
    /// longer than its test lasts.
    static FakeDevices &sharedDevices() {
        static auto *devices = new FakeDevices;
        return *devices;
    }

    FakeDevices &devices = sharedDevices();
    const std::shared_ptr<QMSoundDocument> _document =
        QMSoundDocument::documentFromTracks({trackOf(steady(0, 10))});
};
