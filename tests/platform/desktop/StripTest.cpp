#include "platform/desktop/Strip.h"

#include "platform/desktop/OrderedList.h"
#include "platform/system/UserDefaults.h"
#include "tests/support/Hands.h"

#include <QMainWindow>
#include <QPushButton>
#include <gmock/gmock.h>

using namespace platform;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

struct StripTest : testing::Test {
    StripTest() {
        UserDefaults::standard().setValue("QMShowStrip", {});
        window.setCentralWidget(content);
        window.resize(600, 300);
        window.show();
    }

    /// Returns the titles of the visible buttons from left to right.
    QStringList buttons() const {
        QMap<int, QString> titles;
        for (const auto *button : strip.findChildren<QPushButton *>())
            if (button->isVisible())
                titles[button->x()] = button->text();
        return titles.values();
    }

    static Strip::Item make(const QString &identifier) {
        auto *button = new QPushButton(identifier);
        button->setMinimumWidth(100);
        return {button, identifier == "Play" ? 1 : 0};
    }

    QMainWindow window;
    QWidget *content = new QWidget;
    Strip strip{
        &window,
        {.items = {"Record", Strip::Space, "Play", "Infos"},
         .choice = {{"Play", "Play"}, {"Record", "Record"}, {"Infos", "Information"}, {"Zoom", "Zoom"}},
         .key = "QMSoundTouchBar"},
        make};
};

TEST_F(StripTest, ComesWhenTheUserWantsItAndCoversNothing) {
    EXPECT_THAT(buttons(), IsEmpty());
    UserDefaults::standard().setValue("QMShowStrip", true);
    QCoreApplication::processEvents();
    EXPECT_THAT(buttons(), ElementsAre("Record", "Play", "Infos"));
    EXPECT_EQ(content->height(), 300);
    EXPECT_EQ(strip.geometry(), QRect(0, 300, 600, window.height() - 300));

    window.resize(250, window.height());
    QCoreApplication::processEvents();
    EXPECT_THAT(buttons(), ElementsAre("Record", "Play")) << "what matters least goes first";
    window.resize(130, window.height());
    QCoreApplication::processEvents();
    EXPECT_THAT(buttons(), ElementsAre("Play"));

    UserDefaults::standard().setValue("QMShowStrip", false);
    EXPECT_EQ(window.height(), 300);
    EXPECT_THAT(buttons(), IsEmpty());
}

TEST_F(StripTest, HoldsWhatTheUserChooses) {
    UserDefaults::standard().setValue("QMShowStrip", true);
    strip.arrange();
    QWidget *dialog = dialogInFront();
    ASSERT_TRUE(dialog);
    auto *list = dialog->findChild<OrderedList *>();
    QStringList offered;
    for (int row = 0; row < list->count(); ++row)
        offered << list->item(row)->text();
    EXPECT_THAT(offered, ElementsAre("Record", "Play", "Information", "Zoom"));

    list->setFocus();
    QTest::keyClick(list, Qt::Key_Space); // takes "Record" away
    QTest::keyClick(list, Qt::Key_End);
    QTest::keyClick(list, Qt::Key_Space); // adds "Zoom"
    click(dialog, "Move Up");
    click(dialog, "Move Up");
    click(dialog, "OK");
    EXPECT_THAT(buttons(), ElementsAre("Zoom", "Play", "Infos"));
    EXPECT_THAT(UserDefaults::standard().value("QMSoundTouchBar").toStringList(),
                ElementsAre("Zoom", "Play", "Infos"));

    strip.arrange();
    click(dialogInFront(), "Cancel");
    EXPECT_THAT(buttons(), ElementsAre("Zoom", "Play", "Infos"));
    strip.arrange();
    click(dialogInFront(), "Restore Defaults");
    EXPECT_THAT(buttons(), ElementsAre("Record", "Play", "Infos"));
}

TEST(OrderedList, MovesTheSelectedRowsTogether) {
    OrderedList list;
    list.addItems({"a", "b", "c", "d"});
    list.item(1)->setSelected(true);
    list.item(3)->setSelected(true);
    const auto rows = [&] {
        QString rows;
        for (int row = 0; row < list.count(); ++row)
            rows += list.item(row)->isSelected() ? list.item(row)->text().toUpper() : list.item(row)->text();
        return rows.toStdString();
    };
    const struct {
        Qt::Key key;
        const char *rows;
    } steps[] = {{Qt::Key_Down, "aBcD"}, {Qt::Key_Up, "BaDc"}, {Qt::Key_Up, "BaDc"}, {Qt::Key_Down, "aBcD"}};
    for (const auto &[key, expected] : steps) {
        QTest::keyClick(&list, key, Qt::AltModifier);
        EXPECT_EQ(rows(), expected);
    }
}

} // namespace
