#include "framework/dialogs/VLPreferenceWindowController.h"

#include "platform/desktop/WindowFrames.h"
#include "tests/support/Hands.h"

#include <QLabel>
#include <QLineEdit>
#include <QMenuBar>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

/// A window with a small and a large pane, and a field below both.
struct Window : VLPreferenceWindowController {
    explicit Window(const QString &name) : VLPreferenceWindowController(name, new QLineEdit("fixed")) {
        add("Small", {300, 100});
        add("Large", {500, 250});
    }
    void add(const QString &name, QSize size) {
        const auto log = [this](const QString &what) { return [=, this] { heard << what; }; };
        const auto make = [=] {
            auto *field = new QLineEdit(name);
            field->setMinimumSize(size);
            field->setSizePolicy(QSizePolicy::Expanding, QSizePolicy::Expanding);
            return field;
        };
        EXPECT_TRUE(addPane({.identifier = name,
                             .label = name,
                             .make = make,
                             .category = "General",
                             .didSelect = log('+' + name),
                             .didUnselect = log('-' + name)}));
    }
    QString focus() const {
        auto *field = qobject_cast<QLineEdit *>(focusWidget());
        return field ? field->text() : static_cast<QAbstractButton *>(focusWidget())->text();
    }
    QStringList heard;
};

} // namespace

TEST(VLPreferenceWindowController, ShowsThePaneThatTheUserChooses) {
    Window window("QMTestChoice");
    EXPECT_FALSE(window.addPane({.identifier = "Large"}));
    activate(window);
    EXPECT_EQ(window.windowTitle(), "Small");
    click(&window, "Large");
    EXPECT_EQ(window.windowTitle(), "Large");

    QTest::keyClick(window.focusWidget(), Qt::Key_Left);
    EXPECT_EQ(window.activePane(), "Small");
    EXPECT_FALSE(window.selectPane("Unknown"));
    EXPECT_TRUE(window.selectPane("Small"));
    window.close();
    activate(window);
    EXPECT_EQ(window.heard.join(' '), "+Small -Small +Large -Large +Small -Small +Small");

    QStringList order;
    for (int fields = 0; fields < 3; ++fields) {
        order << window.focus();
        QTest::keyClick(window.focusWidget(), Qt::Key_Tab);
    }
    EXPECT_EQ(order.join(' ').toStdString(), "Small Small fixed");

    EXPECT_TRUE(window.showAll(Window::ByAlphabet));
    EXPECT_EQ(window.activePane(), "");
    const auto icons = window.centralWidget()->findChildren<QAbstractButton *>();
    click(*std::ranges::find_if(
        icons, [](const auto *icon) { return icon->text() == "Large" && !icon->isCheckable(); }));
    EXPECT_EQ(window.activePane(), "Large");
}

TEST(VLPreferenceWindowController, OpensWithTheFocusOnTheIconOfItsPane) {
    Window window("QMTestFocus");
    window.selectPane("Large");
    activate(window);
    QTest::keyClick(window.focusWidget(), Qt::Key_Left);
    EXPECT_EQ(window.activePane(), "Small");
}

/// When the owner refuses to change the pane or to close, the window and its remembered sizes stay the same.
TEST(VLPreferenceWindowController, ComesBackAsItWasLeft) {
    QRect frame;
    {
        Window window("QMTestSizes");
        activate(window);
        const int least = window.height();
        click(&window, "Large");
        EXPECT_GE(window.width(), 500);
        EXPECT_GE(window.height(), least + 150);
        window.resize(640, 400);
        click(&window, "Small");
        EXPECT_EQ(window.size(), QSize(640, least));
        window.resize(700, 300);

        window.shouldSelect = [](const QString &) { return false; };
        click(&window, "Large");
        EXPECT_EQ(window.activePane(), "Small");
        window.shouldClose = [] { return false; };
        EXPECT_FALSE(window.close());
        window.shouldClose = {};
        window.move(40, 50);
        frame = window.geometry();
        EXPECT_TRUE(window.close());
    }
    Window window("QMTestSizes");
    activate(window);
    EXPECT_EQ(window.geometry(), frame);
    click(&window, "Large");
    EXPECT_EQ(window.size(), QSize(700, 400));
}

TEST(VLPreferenceWindowController, GrowsWithATextThatGetsMoreLines) {
    VLPreferenceWindowController window("QMTestGrowth");
    auto *text = new QLabel("Short");
    text->setWordWrap(true);
    window.addPane({.identifier = "Text", .label = "Text", .make = [text] { return text; }});
    window.menuBar()->addMenu("File");
    activate(window);
    text->setText(QString("many words ").repeated(10));
    EXPECT_TRUE(comesTrue([&] { return text->height() >= text->heightForWidth(text->width()); }));
}

TEST(VLPreferenceWindowController, OpensBesideAnotherOfItsKind) {
    platform::placeNewWindows();
    Window first("QMTestTwins"), second("QMTestTwins"), last("QMTestTwins");
    activate(first);
    first.move(40, 50);
    first.close();
    activate(first);
    EXPECT_EQ(first.pos(), QPoint(40, 50));
    activate(second);
    EXPECT_NE(second.pos(), first.pos());
    activate(last);
    EXPECT_NE(last.pos(), first.pos());
    EXPECT_NE(last.pos(), second.pos());
}
