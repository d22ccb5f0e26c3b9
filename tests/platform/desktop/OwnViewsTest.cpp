#include "platform/desktop/OwnViews.h"

#include "tests/support/ComesTrue.h"

#include <QAccessible>
#include <QComboBox>
#include <QFormLayout>
#include <QLabel>
#include <QLibraryInfo>
#include <QLineEdit>
#include <QToolButton>
#include <QVersionNumber>
#include <gtest/gtest.h>

TEST(OwnViews, AreNamedPicturesOrGroupsAndFieldsOfListsHaveTheListsName) {
    platform::announceOwnViews();
    QWidget window;
    auto *form = new QFormLayout(&window);
    auto *rate = new QComboBox, *genre = new QComboBox;
    auto *picture = new QWidget(&window), *group = new QWidget(&window);
    for (QComboBox *list : {rate, genre})
        list->setEditable(true);
    form->addRow("Sample &rate:", rate);
    form->addRow(genre);
    genre->setAccessibleName("Genre");
    picture->setAccessibleName("Level");
    group->setAccessibleName("Devices");
    new QLineEdit(group);
    const auto reader = [](QWidget *widget) { return QAccessible::queryAccessibleInterface(widget); };
    EXPECT_EQ(reader(picture)->role(), QAccessible::Canvas);
    EXPECT_EQ(reader(group)->role(), QAccessible::Grouping);
    for (const auto &[list, name] : {std::pair(rate, "Sample rate:"), std::pair(genre, "Genre")})
        EXPECT_TRUE(comesTrue([&, list = list, name = name] {
            return reader(list->lineEdit())->text(QAccessible::Name) == name;
        })) << name;
}

TEST(OwnViews, ListsHaveTheirNamesAndExclusiveToolButtonsAreRadioButtons) {
    platform::announceOwnViews();
    QWidget window;
    QComboBox size(&window);
    size.setAccessibleName("Sample size");
    size.addItem("16 bits");
    QAccessibleInterface *list = QAccessible::queryAccessibleInterface(&size);
    EXPECT_TRUE(comesTrue([&] {
        const auto labels = list->relations(QAccessible::Label);
        return !labels.isEmpty() && labels[0].first->text(QAccessible::Name) == "Sample size";
    }));
    if (QLibraryInfo::version() < QVersionNumber(6, 8)) // which doesn't tell the entry otherwise
        EXPECT_EQ(list->text(QAccessible::Description), "16 bits");

    QToolButton page(&window);
    page.setAutoExclusive(true);
    page.setCheckable(true);
    page.setText("Quality");
    QAccessibleInterface *button = QAccessible::queryAccessibleInterface(&page);
    EXPECT_EQ(button->role(), QAccessible::RadioButton);
    EXPECT_EQ(button->text(QAccessible::Name), "Quality");
    EXPECT_FALSE(button->state().checked);
    button->actionInterface()->doAction(QAccessibleActionInterface::pressAction());
    EXPECT_TRUE(button->state().checked);
}
