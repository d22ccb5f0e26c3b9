#include "app/actions/ActionPalette.h"

#include "app/actions/ActionTable.h"
#include "app/shell/QMVelmoraApplication.h"
#include "framework/controls/QMTrashIcon.h"
#include "framework/effects/QMActionController.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/Hands.h"
#include "tests/support/OnScreen.h"

#include <QClipboard>
#include <QMimeData>
#include <QTimer>
#include <gmock/gmock.h>

using platform::CommandItem;
using platform::CommandState;
using platform::UserDefaults;
using testing::ElementsAre;

void loadActions();

namespace {

struct ActionPaletteTest : testing::Test {
    ActionPaletteTest() {
        [[maybe_unused]] static const bool loaded = (loadActions(), true);
        const auto note = [this](const QVariantList &arguments) {
            done += arguments[0].toString();
            record(arguments[0].toString());
        };
        controller.registerKind(
            {"class:Test", "note:", {QMetaType::fromType<QString>()}, note, [this] { return possible; }});
        activate(palette);
    }
    ~ActionPaletteTest() override {
        controller.clear();
        controller.setFavourites({});
        controller.registerKind({"class:Test", "note:", {}, {}});
    }

    static QMRecordedAction action(const QString &name) { return {name, "class:Test", "note:", {name}}; }
    void record(const QString &name) const { controller.record(action(name)); }

    static QStringList names(const QList<QMRecordedAction> &actions) {
        QStringList names;
        for (const QMRecordedAction &action : actions)
            names += action.name;
        return names;
    }
    QStringList favourites() const { return names(controller.favourites()); }

    ActionTable *tableOf(const QString &title) const {
        for (auto *table : palette.findChildren<ActionTable *>())
            if (table->accessibleName() == title)
                return table;
        return nullptr;
    }
    QPoint placeOf(const ActionTable *table, int row) const {
        const QRect place = table->visualRect(table->model()->index(row, 0));
        return table->viewport()->mapTo(&palette, QPoint(40, place.center().y()));
    }
    void clickRow(const ActionTable *table, int row, Qt::KeyboardModifiers modifiers = {}) {
        QTest::mouseClick(palette.windowHandle(), Qt::LeftButton, modifiers, placeOf(table, row));
    }
    void press(int key, Qt::KeyboardModifiers modifiers = {}) {
        QTest::keyClick(palette.windowHandle(), Qt::Key(key), modifiers);
    }
    void drag(QPoint from, QPoint to);

    QMActionController &controller = QMActionController::sharedInstance();
    QStringList done;
    bool possible = true;
    ActionPalette palette;
    ActionTable *last = tableOf("Recent");
    ActionTable *favouriteTable = tableOf("Favorites");
};

/// The menu's entry that repeats the last action, with the state and title that the application gives it.
struct Entry : CommandItem {
    Entry() : CommandItem{.command = "lastAction:", .title = "Repeat Last Action", .target = &application()} {
        state = platform::commandState(*this);
    }
    static QMVelmoraApplication &application() { return QMVelmoraApplication::sharedInstance(); }
    CommandState state;
};

TEST_F(ActionPaletteTest, TheMenuRepeatsTheLastActionUnderItsName) {
    EXPECT_EQ(Entry().state, CommandState::Disabled);
    record("Echo");
    record("Fade & Cut");
    EXPECT_EQ(Entry().title, "Repeat Fade & Cut");
    EXPECT_EQ(platform::perform(Entry()), CommandState::Enabled);
    EXPECT_THAT(done, ElementsAre("Fade & Cut"));
    possible = false;
    EXPECT_EQ(Entry().state, CommandState::Disabled);
    click(&palette, "Clear");
    EXPECT_EQ(Entry().state, CommandState::Disabled);
    EXPECT_EQ(Entry().title, "Repeat Last Action");
}

TEST_F(ActionPaletteTest, DoesWhatIsDoubleClickedOrChosenWithReturn) {
    record("Echo");
    record("Reverse");
    clickRow(last, 0);
    EXPECT_THAT(done, ElementsAre());
    QTest::mouseDClick(palette.windowHandle(), Qt::LeftButton, {}, placeOf(last, 0));
    EXPECT_THAT(done, ElementsAre("Echo"));
    press(Qt::Key_Up);
    press(Qt::Key_Return);
    EXPECT_THAT(done, ElementsAre("Echo", "Reverse")) << "what is done moves to the end";
}

TEST_F(ActionPaletteTest, KeepsRenamesAndRemovesFavourites) {
    record("Echo");
    record("Reverse");
    click(&palette, "Add to Favorites");
    clickRow(last, 0);
    for (int twice = 0; twice < 2; twice++)
        click(&palette, "Add to Favorites");
    press(Qt::Key_Delete);
    EXPECT_EQ(favourites(), QStringList({"Reverse", "Echo"})) << "Delete is for the list with the focus";

    clickRow(favouriteTable, 0);
    press(Qt::Key_F2);
    type("Backwards", Qt::Key_Return);
    clickRow(favouriteTable, 1, Qt::AltModifier);
    type(" ", Qt::Key_Return);
    EXPECT_EQ(favourites(), QStringList({"Backwards", "Echo"}));
    EXPECT_THAT(done, ElementsAre()) << "that Return was for the name";

    clickRow(favouriteTable, 0);
    press(Qt::Key_Return);
    EXPECT_THAT(done, ElementsAre("Reverse"));
    press(Qt::Key_Delete);
    EXPECT_EQ(favourites(), QStringList("Echo"));
}

TEST_F(ActionPaletteTest, IsUsedWithoutAMouse) {
    record("Echo");
    record("Reverse");
    for (const int key : {Qt::Key_Up, Qt::Key_Tab, Qt::Key_Space})
        press(key);
    EXPECT_EQ(favourites(), QStringList("Echo"));
    for (const int key :
         {Qt::Key_Tab, Qt::Key_Tab, Qt::Key_Tab, Qt::Key_Home, Qt::Key_Backtab, Qt::Key_Space})
        press(key);
    EXPECT_EQ(favourites(), QStringList()) << "the trash";
    for (const int key : {Qt::Key_Backtab, Qt::Key_Return, Qt::Key_Return})
        press(key);
    EXPECT_TRUE(controller.actions().isEmpty());
}

TEST_F(ActionPaletteTest, CopiesAndPastes) {
    record("Echo");
    record("Reverse");
    const auto give = [](const char *command, ActionTable *table) {
        return platform::perform({.command = command}, table);
    };
    give("copy:", last);
    EXPECT_EQ(give("paste:", last), CommandState::Unknown) << "is for the document";
    give("paste:", favouriteTable);
    clickRow(last, 0);
    give("copy:", last);
    favouriteTable->clearSelection();
    favouriteTable->setCurrentIndex({});
    give("paste:", favouriteTable);
    EXPECT_EQ(favourites(), QStringList({"Echo", "Reverse"}));

    auto *damaged = new QMimeData;
    damaged->setData("COPIED_Action_ROWS_TYPE", "?");
    QGuiApplication::clipboard()->setMimeData(damaged);
    give("paste:", favouriteTable);
    QGuiApplication::clipboard()->setText("Echo");
    EXPECT_EQ(give("paste:", favouriteTable), CommandState::Disabled);
    EXPECT_EQ(favourites().size(), 2);
}

void ActionPaletteTest::drag(QPoint from, QPoint to) {
    QTest::mousePress(palette.windowHandle(), Qt::LeftButton, {}, from);
    QTest::mouseMove(palette.windowHandle(), from + QPoint(1, 0));
    int moves = 0;
    // Moves the mouse by a timer, since the first move that drags returns only when the drag has ended.
    QTimer hand;
    QObject::connect(&hand, &QTimer::timeout, &palette, [&] {
        QTest::mouseMove(palette.windowHandle(), to + QPoint(++moves % 2, 0));
        if (moves == 5)
            QTest::mouseRelease(palette.windowHandle(), Qt::LeftButton, {}, to);
    });
    hand.start(20);
    QTest::mouseMove(palette.windowHandle(), from + QPoint(QApplication::startDragDistance() + 1, 0));
    EXPECT_GE(moves, 5) << "nothing was dragged";
}

TEST_F(ActionPaletteTest, SortsCopiesAndRemovesByDragging) {
    if (ranOnScreen("ActionPaletteTest.Sorts*"))
        return;
    for (const char *name : {"A", "B", "C"})
        record(name);
    drag(placeOf(last, 0), favouriteTable->geometry().center());
    drag(placeOf(last, 1), favouriteTable->geometry().center());
    drag(placeOf(last, 2), placeOf(favouriteTable, 0) - QPoint(0, 6));
    EXPECT_EQ(favourites(), QStringList({"C", "A", "B"}));
    EXPECT_EQ(names(controller.actions()), QStringList({"A", "B", "C"}));

    drag(placeOf(favouriteTable, 0), placeOf(favouriteTable, 1) + QPoint(0, 6));
    EXPECT_EQ(favourites(), QStringList({"A", "C", "B"}));
    auto *trash = palette.findChild<QMTrashIcon *>();
    drag(placeOf(favouriteTable, 1), trash->mapTo(&palette, trash->rect().center()));
    EXPECT_EQ(favourites(), QStringList({"A", "B"}));
}

} // namespace
