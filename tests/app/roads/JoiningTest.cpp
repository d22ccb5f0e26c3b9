#include "tests/app/roads/Roads.h"

#include <QListWidget>

TEST_F(Roads, JoinFiles) {
    write("a.wav", steady(1, 10));
    write("b.wav", steady(2, 20));
    QWidget *window = opened("Tools", "Join Files...");
    auto *files = window->findChild<QListWidget *>();
    drop(files, {path("a.wav"), path("b.wav")});
    ASSERT_TRUE(comesTrue([&] { return files->count() == 2; }));
    click(window, "Join");
    ASSERT_TRUE(comesTrue([&] { return Documents::shared().all().size() == 2 || dialogInFront(); }));
    ASSERT_FALSE(dialogInFront());
    const auto joined = std::dynamic_pointer_cast<QMSoundDocument>(Documents::shared().all().back());
    EXPECT_EQ(joined->length(), 30);
}
