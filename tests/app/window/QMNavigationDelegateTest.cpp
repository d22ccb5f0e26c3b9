#include "app/window/QMNavigationDelegate.h"

#include "app/shell/QMVelmoraApplication.h"
#include "platform/desktop/Refresh.h"
#include "platform/system/UserDefaults.h"
#include "tests/app/window/OpenedWindow.h"
#include "tests/support/Samples.h"

#include <QKeyEvent>
#include <QSlider>
#include <cmath>

using platform::UserDefaults;

void loadWindow();

namespace {

struct DocumentWindow : QWidget, QMNavigable {
    double logZoom() const override { return zoom; }
    void setLogZoom(double newZoom) override { zoom = newZoom; }
    std::pair<double, double> logZoomRange() const override { return {-3, 7}; }
    double magnification() const override { return height; }
    void setMagnification(double newHeight) override { height = newHeight; }
    QString magnifyText() const override { return "1.0"; }
    void keyPressEvent(QKeyEvent *event) override { typed += event->text(); }

    double zoom = 2, height = 0;
    QString typed;
};

bool storedAsVisible() { return UserDefaults::standard().boolean("QMNavigationDelegateVisible"); }

TEST(QMNavigationDelegate, ZoomsTheDocumentInFront) {
    DocumentWindow document;
    activate(document);
    QMNavigationDelegate navigator;
    navigator.show();
    const QList<QSlider *> sliders = navigator.findChildren<QSlider *>();
    ASSERT_EQ(sliders.size(), 2);
    Q_EMIT platform::Refresh::shared().due();
    EXPECT_EQ(sliders[0]->value(), 500);
    sliders[0]->triggerAction(QSlider::SliderToMaximum);
    EXPECT_DOUBLE_EQ(document.zoom, -3);
    sliders[1]->triggerAction(QSlider::SliderToMaximum);
    EXPECT_DOUBLE_EQ(document.height, std::log(64));
}

TEST(QMNavigationDelegate, PassesOnlyKeysOfMenusToWhatIsNoSound) {
    DocumentWindow document;
    QMenu *edit = QMVelmoraApplication::sharedInstance().mainMenu().menuForTag(MainMenu::Edit);
    int done = 0;
    const std::unique_ptr<QAction> entry(edit->addAction("Test", QKeySequence("Ctrl+F9"), [&] { ++done; }));
    activate(document);
    QMNavigationDelegate navigator;
    activate(navigator);
    QTest::keyClick(navigator.windowHandle(), Qt::Key_Space);
    QTest::keyClick(navigator.windowHandle(), Qt::Key_F9, Qt::ControlModifier);
    EXPECT_EQ(document.typed, "");
    EXPECT_EQ(done, 1);
}

TEST(QMNavigationDelegate, IsUsedWithoutAMouse) {
    DocumentWindow document;
    activate(document);
    QMNavigationDelegate navigator;
    activate(navigator);
    Q_EMIT platform::Refresh::shared().due();
    QTest::keyClick(navigator.windowHandle(), Qt::Key_Tab);
    QTest::keyClick(navigator.windowHandle(), Qt::Key_End);
    EXPECT_DOUBLE_EQ(document.zoom, -3);
    QTest::keyClick(navigator.windowHandle(), Qt::Key_Escape);
    EXPECT_TRUE(comesTrue([&] { return document.isActiveWindow(); }));
}

TEST(QMNavigationDelegate, ComesBackIfItWasOpenWhenTheEditorQuit) {
    const auto toggle = [](QMNavigationDelegate &navigator) {
        platform::perform({.command = "togglePalette:", .target = &navigator});
    };
    const auto isMarked = [](QMNavigationDelegate &navigator) {
        platform::CommandItem item{.command = "togglePalette:", .target = &navigator};
        platform::commandState(item);
        return item.checked;
    };
    UserDefaults::standard().setValue("QMNavigationDelegateVisible", false);
    {
        QMNavigationDelegate navigator;
        EXPECT_FALSE(isMarked(navigator));
        toggle(navigator);
        EXPECT_TRUE(isMarked(navigator));
        QMetaObject::invokeMethod(qApp, &QCoreApplication::quit, Qt::QueuedConnection);
        QApplication::exec();
        EXPECT_FALSE(navigator.isVisible());
    }
    QMNavigationDelegate navigator;
    EXPECT_FALSE(navigator.isVisible()) << "only a planned recording runs";
    DocumentWindow document;
    document.show();
    document.activateWindow();
    EXPECT_TRUE(comesTrue([&] { return navigator.isVisible(); }));
    toggle(navigator);
    EXPECT_TRUE(comesTrue([] { return !storedAsVisible(); }));
}

TEST(QMNavigationDelegate, PassesKeysToTheSoundInFront) {
    loadWindow();
    const auto sound = QMSoundDocument::documentFromTracks({trackOf(steady(0, 10)), trackOf(steady(0, 10))});
    openedWindow(*sound);
    const auto first = sound->currentTrack();
    QMNavigationDelegate navigator;
    activate(navigator);
    QTest::keyClick(navigator.windowHandle(), Qt::Key_N);
    EXPECT_NE(sound->currentTrack(), first);
    sound->close();
}

} // namespace
