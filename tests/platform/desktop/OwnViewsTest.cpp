#include "platform/desktop/OwnViews.h"

#include "tests/support/ComesTrue.h"

#include <QAccessible>
#include <QComboBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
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
