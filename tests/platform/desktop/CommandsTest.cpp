#include "platform/desktop/Commands.h"

#include "platform/desktop/Mnemonics.h"
#include "tests/platform/desktop/TestApplication.h"
#include "tests/support/Hands.h"
#include "tests/support/OnScreen.h"

#include <QClipboard>
#include <QDialog>
#include <QElapsedTimer>
#include <QLineEdit>
#include <QMainWindow>
#include <QMenuBar>
#include <QPlainTextEdit>
#include <QSpinBox>
#include <QTimer>
#include <QToolBar>
#include <QVBoxLayout>
#include <gmock/gmock.h>

using namespace platform;
using testing::ElementsAre;

namespace {

struct Document : CommandTarget {
    const CommandTable &commands() const override {
        static const CommandTable table = CommandTable()
                                              .add("cut:", &Document::cut)
                                              .add("undo:", &Document::undo)
                                              .add("togglePause:", &Document::togglePause)
                                              .add("mergeClip:", &Document::mergeClip);
        return table;
    }

    bool validate(CommandItem &item) override {
        ++asked;
        if (item.command == "togglePause:") {
            item.checked = playing;
            if (item.inMenu)
                item.title = playing ? "Stop & Rewind" : "Start Playback";
        }
        return item.command != "cut:" || selected;
    }

    void cut() { done << "cut"; }
    void undo() { done << "undo"; }
    void togglePause() { playing = !playing; }
    void mergeClip(const CommandItem &item) { done << "merge " + QString::number(item.tag); }

    bool selected = true;
    bool playing = false;
    int asked = 0;
    QStringList done;
};

struct SoundWindow : QMainWindow, CommandTarget {
    SoundWindow() {
        setCentralWidget(new QWidget);
        auto *layout = new QVBoxLayout(centralWidget());
        layout->addWidget(waveform = new QWidget);
        layout->addWidget(name = new QLineEdit("a sound"));
        waveform->setFocusPolicy(Qt::StrongFocus);
        waveform->setFocus();
    }

    const CommandTable &commands() const override {
        static const CommandTable table = CommandTable().add("zoomIn:", &SoundWindow::zoomIn);
        return table;
    }
    CommandTarget *nextTarget() const override { return const_cast<Document *>(&document); }
    void zoomIn() { document.done << "zoom"; }

    void open() { activate(*this); }

    Document document;
    QWidget *waveform;
    QLineEdit *name;
};

TEST(Commands, AreDoneByTheFirstOnTheRoadThatListsThem) {
    SoundWindow window;
    window.open();
    auto &application = *static_cast<TestApplication *>(qApp);
    application.done.clear();

    EXPECT_EQ(perform({.command = "zoomIn:"}), CommandState::Enabled);
    EXPECT_EQ(perform({.command = "cut:"}), CommandState::Enabled);
    window.document.selected = false;
    EXPECT_EQ(perform({.command = "cut:"}), CommandState::Disabled)
        << "the application lists it too, but isn't asked";
    EXPECT_EQ(perform({.command = "newDocument:"}), CommandState::Enabled);
    EXPECT_EQ(perform({.command = "burn:"}), CommandState::Unknown);

    EXPECT_THAT(window.document.done, ElementsAre("zoom", "cut"));
    EXPECT_THAT(application.done, ElementsAre("newDocument:"));
}

TEST(Commands, NeedNoWindow) {
    Document document;
    EXPECT_EQ(perform({.command = "mergeClip:", .tag = 2}, &document), CommandState::Enabled);
    EXPECT_THAT(document.done, ElementsAre("merge 2"));

    CommandItem pause{.command = "togglePause:"};
    EXPECT_EQ(commandState(pause, &document), CommandState::Enabled);
    EXPECT_EQ(pause.title, "Start Playback");
    EXPECT_FALSE(document.playing);
}

TEST(Commands, OfATargetOfTheirOwnNeverTakeTheRoad) {
    SoundWindow window;
    window.open();
    Document effect;
    EXPECT_EQ(perform({.command = "cut:", .target = &effect}), CommandState::Enabled);
    EXPECT_EQ(perform({.command = "zoomIn:", .target = &effect}), CommandState::Unknown);
    EXPECT_THAT(effect.done, ElementsAre("cut"));
    EXPECT_TRUE(window.document.done.isEmpty());
}

TEST(Commands, ForEditingGoToTheTextFieldWithTheFocus) {
    QWidget *fields[] = {new QLineEdit("text"), new QPlainTextEdit("text"), new QTextEdit("text"),
                         new QSpinBox};
    for (QWidget *field : fields) {
        SCOPED_TRACE(field->metaObject()->className());
        SoundWindow window;
        window.centralWidget()->layout()->addWidget(field);
        window.open();
        field->setFocus();

        EXPECT_EQ(perform({.command = "undo:"}), CommandState::Disabled) << "nothing was typed yet";
        EXPECT_EQ(perform({.command = "selectAll:"}), CommandState::Enabled);
        EXPECT_EQ(perform({.command = "cut:"}), CommandState::Enabled);
        EXPECT_EQ(perform({.command = "cut:"}), CommandState::Disabled) << "nothing is selected any more";
        EXPECT_EQ(perform({.command = "undo:"}), CommandState::Enabled);
        EXPECT_EQ(perform({.command = "selectAll:"}), CommandState::Enabled);
        EXPECT_EQ(perform({.command = "clear:"}), CommandState::Enabled);
        EXPECT_EQ(perform({.command = "paste:"}), CommandState::Enabled);
        EXPECT_TRUE(window.document.done.isEmpty());
        EXPECT_EQ(perform({.command = "zoomIn:"}), CommandState::Enabled) << "other commands go on";
    }
}

TEST(Commands, LeaveWhatIsOnlyReadAsItIs) {
    SoundWindow window;
    window.open();
    window.name->setReadOnly(true);
    window.name->setFocus();
    window.name->selectAll();
    EXPECT_EQ(perform({.command = "cut:"}), CommandState::Disabled);
    EXPECT_EQ(perform({.command = "copy:"}), CommandState::Enabled);
    EXPECT_EQ(perform({.command = "undo:"}), CommandState::Enabled);
    EXPECT_THAT(window.document.done, ElementsAre("undo")) << "the field has no steps of its own";
}

TEST(Commands, OfAPaletteGoOnAtTheDocumentInFront) {
    SoundWindow behind, front;
    behind.open();
    front.open();
    QLineEdit palette;
    palette.setWindowFlag(Qt::Tool);
    activate(palette);

    EXPECT_EQ(frontWindow(), &front);
    EXPECT_EQ(perform({.command = "mergeClip:"}), CommandState::Enabled);
    EXPECT_THAT(front.document.done, ElementsAre("merge 0"));
}

TEST(Commands, StayOutOfADocumentUnderAModalDialog) {
    SoundWindow window;
    window.open();
    QWidget dialog(&window, Qt::Dialog);
    dialog.setWindowModality(Qt::WindowModal);
    activate(dialog);
    EXPECT_EQ(perform({.command = "togglePause:"}), CommandState::Unknown);
    EXPECT_EQ(perform({.command = "newDocument:"}), CommandState::Enabled);
    EXPECT_EQ(frontWindow(), &window);
}

struct MenuTest : testing::Test {
    void SetUp() override {
        cut->setShortcut(QKeySequence::Cut);
        window.open();
    }
    void openMenu() {
        menu->popup(window.mapToGlobal(QPoint()));
        ASSERT_TRUE(menu->isVisible());
    }

    SoundWindow window;
    QMenu *menu = window.menuBar()->addMenu("&Edit");
    QAction *cut = addCommand(menu, "Cu&t", "cut:");
    QAction *pause = addCommand(menu, "&Start / Stop Playback\tSpace", "togglePause:");
    QAction *burn = addCommand(menu, "Burn...", "burn:");
};

TEST_F(MenuTest, IsGreyOnlyWhileOpenSoThatKeysAskAnew) {
    window.document.selected = false;
    openMenu();
    EXPECT_FALSE(cut->isEnabled());
    EXPECT_TRUE(pause->isEnabled());
    EXPECT_FALSE(burn->isEnabled());
    menu->close();

    QTest::keyClick(window.waveform, Qt::Key_X, Qt::ControlModifier);
    EXPECT_TRUE(window.document.done.isEmpty());
    window.document.selected = true;
    QTest::keyClick(window.waveform, Qt::Key_X, Qt::ControlModifier);
    EXPECT_THAT(window.document.done, ElementsAre("cut"));
}

TEST_F(MenuTest, ShowsTitlesAndMarksOfItsTargetsAndKeepsTheKey) {
    openMenu();
    EXPECT_EQ(pause->text(), "&Start Playback\tSpace");
    EXPECT_FALSE(pause->isChecked());
    menu->close();

    pause->trigger();
    openMenu();
    EXPECT_EQ(pause->text(), "&Stop && Rewind\tSpace");
    EXPECT_TRUE(pause->isChecked());
    EXPECT_EQ(cut->text(), "Cu&t");
    menu->close();
}

TEST(TextFields, TakeNothingFromAnEmptyClipboard) {
    // Without a screen, the clipboard is never empty.
    if (ranOnScreen("TextFields.TakeNothing*"))
        return;
    QPlainTextEdit field;
    field.show();
    field.activateWindow();
    field.setFocus();
    ASSERT_TRUE(comesTrue([&] { return field.hasFocus(); }));
    QGuiApplication::clipboard()->clear();
    QTest::keyClick(&field, Qt::Key_V, Qt::ControlModifier);
    QTest::mouseClick(field.viewport(), Qt::MiddleButton);
    EXPECT_EQ(field.toPlainText(), "");
    QGuiApplication::clipboard()->setText("Verse");
    QTest::keyClick(&field, Qt::Key_V, Qt::ControlModifier);
    EXPECT_EQ(field.toPlainText(), "Verse");
}

TEST(Mnemonics, ChooseEachTitleByALetterOfItsOwn) {
    EXPECT_THAT(withMnemonics({"Save", "Save As...", "Cu&t", "Trim", "R&&B.wav\tX", "Über", "t", "…"}),
                ElementsAre("&Save", "Save &As...", "Cu&t", "Tr&im", "&R&&B.wav\tX", "&Über", "t", "…"));
}

TEST_F(MenuTest, OpenedFromTheKeyboardStillMeansTheTextField) {
    window.name->setFocus();
    window.name->selectAll();
    QTest::keyClick(window.name, Qt::Key_E, Qt::AltModifier);
    ASSERT_TRUE(menu->isVisible());
    window.document.selected = false;
    EXPECT_TRUE(cut->isEnabled());
    QTest::keyClick(menu, Qt::Key_T);
    EXPECT_EQ(window.name->text(), "");
}

/// Menus that all windows share have no parent, and take the focus when they are used with keys.
TEST_F(MenuTest, MeansTheWindowInSubmenusToo) {
    QMenu shared("&Shared");
    shared.addAction("First");
    QMenu *submenu = shared.addMenu("&More");
    QAction *merge = addCommand(submenu, "Merge", "mergeClip:", 1);
    window.menuBar()->addMenu(&shared);
    QTest::keyClick(window.waveform, Qt::Key_S, Qt::AltModifier);
    QTest::keyClick(&shared, Qt::Key_Down);
    QTest::keyClick(&shared, Qt::Key_Right);
    ASSERT_TRUE(submenu->isVisible());
    EXPECT_TRUE(merge->isEnabled());
    QTest::keyClick(submenu, Qt::Key_Return);
    EXPECT_THAT(window.document.done, ElementsAre("merge 1"));
}

TEST_F(MenuTest, LeavesKeysToADialogOfAnotherWindow) {
    QWidget other;
    other.show();
    QDialog dialog(&other);
    dialog.setWindowModality(Qt::WindowModal);
    activate(dialog);
    QTest::keyClick(&dialog, Qt::Key_X, Qt::ControlModifier);
    EXPECT_THAT(window.document.done, ElementsAre());
}

TEST_F(MenuTest, OfSeveralWindowsActsOnceInTheOneInFront) {
    SoundWindow front;
    front.menuBar()->addMenu(menu);
    front.open();
    QTest::keyClick(front.waveform, Qt::Key_X, Qt::ControlModifier);
    EXPECT_THAT(front.document.done, ElementsAre("cut"));
    EXPECT_TRUE(window.document.done.isEmpty());
}

TEST_F(MenuTest, OfOthersEntriesAsksToo) {
    QMenu context;
    context.addAction(cut);
    askWhenOpened(&context);
    window.document.selected = false;
    context.popup(QPoint());
    EXPECT_FALSE(cut->isEnabled());
    context.close();
    EXPECT_TRUE(cut->isEnabled());
}

/// Runs the event loop, which sleeps between events. The waiting functions of QTest don't sleep.
void rest(int milliseconds) {
    QEventLoop loop;
    QTimer::singleShot(milliseconds, &loop, &QEventLoop::quit);
    loop.exec();
}

TEST(ToolBar, FollowsTheDocumentOfItsOwnWindow) {
    SoundWindow window, other;
    auto *bar = window.addToolBar("Tools");
    QAction *cut = addCommand(bar, "Cut", "cut:");
    QAction *pause = addCommand(bar, "Play", "togglePause:");
    window.open();
    other.open();
    other.document.selected = false;
    rest(100);
    EXPECT_TRUE(cut->isEnabled());
    window.document.selected = false;
    rest(100);
    EXPECT_FALSE(cut->isEnabled());

    QTest::mouseClick(bar->widgetForAction(pause), Qt::LeftButton);
    EXPECT_TRUE(window.document.playing);
    EXPECT_FALSE(other.document.playing);
    rest(100);
    EXPECT_TRUE(pause->isChecked());
    EXPECT_EQ(pause->text(), "Play");
}

TEST(ToolBar, AsksTwentyTimesASecondAtMostAndNotAtRest) {
    SoundWindow window;
    addCommand(window.addToolBar("Tools"), "Cut", "cut:");
    window.open();
    rest(300);
    window.document.asked = 0;
    rest(500);
    EXPECT_LE(window.document.asked, 2);

    QTimer playing;
    QObject::connect(&playing, &QTimer::timeout, [] {});
    playing.start(5);
    window.document.asked = 0;
    QElapsedTimer time;
    time.start();
    rest(500);
    EXPECT_GE(window.document.asked, 3);
    EXPECT_LE(window.document.asked, time.elapsed() / 50 + 1);
}

} // namespace
